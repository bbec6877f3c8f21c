/** Letters that are no other one with an accent, as a keyboard without them types them. The last is one letter's other form. */
const TYPED_AS: Record<string, string> = {
  ...{ đ: 'd', ð: 'd', ħ: 'h', ı: 'i', ł: 'l', ø: 'o', ŧ: 't', æ: 'ae', œ: 'oe', ß: 'ss', þ: 'th' },
  ς: 'σ',
};
const TYPED_OTHERWISE = new RegExp(`[${Object.keys(TYPED_AS).join('')}]`, 'g');

/**
 * The text as it is compared wherever somebody looks for it: in small letters, the Latin ones without their accents, so
 * that "jose" finds José. Other scripts keep their marks.
 */
export function plainLetters(text: string): string {
  const small = text.toLowerCase();
  // Most texts end here: to take letters apart is slow.
  if (/^[ -~\s]*$/.test(small)) return small;
  return small
    .normalize('NFD')
    .replace(/(\p{Script=Latin})\p{M}+/gu, '$1')
    .normalize('NFC')
    .replace(TYPED_OTHERWISE, (letter) => TYPED_AS[letter] ?? letter);
}
