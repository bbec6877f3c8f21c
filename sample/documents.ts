export function documents(): void {}
