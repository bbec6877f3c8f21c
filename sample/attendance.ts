export function attendance(): void {}
