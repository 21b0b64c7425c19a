/** Converts a field's text to the value to save. Text that isn't a number is sent as typed, so the service rejects it. */

import { blankToNull } from "#ui/controls/typed-text.ts";
import { toNumberOrNull } from "#ui/format.ts";

export const wholeOrNull = (text: string) => toNumberOrNull(text) ?? blankToNull(text);

export const wholeOrZero = (text: string) => wholeOrNull(text) ?? 0;
