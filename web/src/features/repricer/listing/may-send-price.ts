import { areAllSaved } from "#ui/form/all-saved.ts";

/** What the forms that decide on the price call their edits. */
export const UNSAVED = { fixedPrice: "the fixed price", limits: "this listing's limits and costs" };

/** No price is sent while another one is typed, but not saved. */
export const maySendPrice = () => areAllSaved(Object.values(UNSAVED));
