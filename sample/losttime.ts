export function lostTime(): void {}
