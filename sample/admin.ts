export function admin(): void {}
