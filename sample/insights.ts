export function insights(): void {}
