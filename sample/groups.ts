export function groups(): void {}
