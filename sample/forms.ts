export function forms(): void {}
