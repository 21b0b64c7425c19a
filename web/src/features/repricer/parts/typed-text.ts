/** How a field's text becomes the value that is stored. What is no number travels as typed, for the service to refuse. */

import { blankToNull } from "#ui/controls/typed-text.ts";
import { toNumberOrNull } from "#ui/format.ts";

export const wholeOrNull = (text: string) => toNumberOrNull(text) ?? blankToNull(text);

export const wholeOrZero = (text: string) => wholeOrNull(text) ?? 0;
