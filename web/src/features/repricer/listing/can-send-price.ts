import { checkAllSaved } from "#ui/form/all-saved.ts";

/** Descriptions of the unsaved changes that affect the price, for messages. */
export const UNSAVED_NAMES = { fixedPrice: "the fixed price", limits: "this listing's limits and costs" };

/** Returns false, and shows a message, if there are unsaved changes that affect the price. */
export const canSendPrice = () => checkAllSaved(Object.values(UNSAVED_NAMES));
