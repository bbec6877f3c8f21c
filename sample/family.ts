export function family(): void {}
