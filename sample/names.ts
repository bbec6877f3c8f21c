/** First name, last name, preferred name. Some are long, short, accented or in other scripts, and two are equal. */
export const NAMES: readonly (readonly [first: string, last: string, goesBy?: string])[] = [
  ['Ana María', 'Álvarez Quiñones', 'Ana'],
  ['Jonah', 'Berg'],
  ['Zoë', 'Brontë-Lindqvist'],
  ['Elijah', 'Brown', 'Eli'],
  ['Charlotte', 'Dupont-Lefèvre', 'Charlie'],
  ['José', 'García'],
  ['Fatima', 'Hassan'],
  ['Mateo', 'Hernández Rodríguez'],
  ['Maximilian-Alexander', 'von Hohenstein-Wallingford', 'Max'],
  ['Liam', 'Johnson'],
  ['서연', 'Kim', 'Seo-yeon'],
  ['Bo', 'Li'],
  ['Yusuf', 'Al-Masri'],
  ['Wolfgang', 'Müller'],
  ['Emma', 'Nguyen'],
  ['Emma', 'Nguyen'],
  ['Siobhán', 'O’Callaghan'],
  ['Jonah', 'Okafor'],
  ['Oluwaseun', 'Adébáyọ̀', 'Seun'],
  ['Priya', 'Raghunathan'],
  ['Mia', 'Rossi'],
  ['Ava', 'Smith'],
  ['Noah', 'Smith'],
  ['Ingrid', 'Sørensen'],
  ['Thuỳ Dương', 'Trần', 'Dương'],
  ['子涵', '王', 'Zihan'],
  ['Aaliyah', 'Washington'],
  ['Łukasz', 'Wiśniewski'],
];

/** Makes a longer list: whenever the first names begin again, they get other last names. */
export function manyNames(count: number): (typeof NAMES)[number][] {
  return Array.from({ length: count }, (_, child) => {
    const round = Math.floor(child / NAMES.length);
    const [first, , goesBy] = NAMES[child % NAMES.length] ?? ['', ''];
    const [, last] = NAMES[(child + round * 5) % NAMES.length] ?? ['', ''];
    return [first, last, goesBy];
  });
}
