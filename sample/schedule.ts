export function schedule(): void {}
