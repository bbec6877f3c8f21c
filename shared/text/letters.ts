/**
 * Unicode does not treat these letters as a plain letter with an accent. So this table says what people type if their
 * keyboard does not have the letter. The last entry is the Greek sigma at the end of a word, which becomes a normal sigma.
 */
const TYPED_AS: Record<string, string> = {
  ...{ đ: 'd', ð: 'd', ħ: 'h', ı: 'i', ł: 'l', ø: 'o', ŧ: 't', æ: 'ae', œ: 'oe', ß: 'ss', þ: 'th' },
  ς: 'σ',
};
const TYPED_OTHERWISE = new RegExp(`[${Object.keys(TYPED_AS).join('')}]`, 'g');

/**
 * Returns a text as searches compare it: in lower case, and without the marks that people leave out, so that "jose" finds
 * José. These are accents in Latin, and vowel signs in Arabic and Hebrew. Other scripts keep their marks.
 */
export function plainLetters(text: string): string {
  const small = text.toLowerCase();
  // Most texts have no special letters and end here: the steps below are slow.
  if (/^[ -~\s]*$/.test(small)) return small;
  return small
    .normalize('NFD')
    .replace(/([\p{Script=Latin}\p{Script=Arabic}\p{Script=Hebrew}])\p{M}+/gu, '$1')
    .normalize('NFC')
    .replace(TYPED_OTHERWISE, (letter) => TYPED_AS[letter] ?? letter);
}
