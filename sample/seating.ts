export function seating(): void {}
