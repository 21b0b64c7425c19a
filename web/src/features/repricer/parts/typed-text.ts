import { toNumberOrNull } from "#ui/format.ts";

/** How a field's text becomes the value that is stored. What is no number travels as typed, for the service to refuse. */

export const textOrNull = (text: string) => text.trim() || null;

export const wholeOrNull = (text: string) => toNumberOrNull(text) ?? textOrNull(text);

export const wholeOrZero = (text: string) => wholeOrNull(text) ?? 0;
