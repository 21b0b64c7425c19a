/**
 * Orders strings by UTF-16 code unit, so "B" precedes "a".
 */
export const byCharacterCode = (a: string, b: string) => Number(a > b) - Number(a < b);
