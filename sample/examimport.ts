export function examImport(): void {}
