export function conferences(): void {}
