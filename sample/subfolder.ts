export function subFolder(): void {}
