export function behavior(): void {}
