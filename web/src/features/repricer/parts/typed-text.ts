/**
 * Converts a field's text to the value to save. Text that isn't a number is sent as typed, so the service rejects it.
 */

import { toNumberOrNull } from "#shared/format.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";

export const toNumberOrText = (text: string) => toNumberOrNull(text) ?? blankToNull(text);

export const toNumberOrZero = (text: string) => toNumberOrText(text) ?? 0;
