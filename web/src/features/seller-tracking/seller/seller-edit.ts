/*
 * Converts a seller to form text and back into a patch, and defines what switching the watch on or
 * off changes.
 */
import type { TrackedSeller, TrackedSellerChanges } from "#core/api/records/seller-tracking.ts";
import { joinTags, splitTags } from "../seller-lists.ts";

type SellerFormValues = ReturnType<typeof toFormValues>;

export const toFormValues = ({
  display_name,
  tags,
  notes,
}: Pick<TrackedSeller, "display_name" | "tags" | "notes">) => ({
  name: display_name ?? "",
  tags: joinTags(tags),
  notes: notes ?? "",
});

/** Only includes edited fields, so that a colleague's changes to other fields are kept. */
export function sellerEditPatch(values: SellerFormValues, original: SellerFormValues): TrackedSellerChanges {
  const name = values.name.trim();
  // Compared as lists, so "a,b" and "a, b" are equal, but a new order counts as a change.
  const tags = splitTags(values.tags);
  // Clearing a stored name sends null; a name that was already empty sends nothing.
  return {
    ...(name !== original.name && { display_name: name || null }),
    ...(tags.join() !== splitTags(original.tags).join() && { tags }),
    ...(values.notes.trim() !== original.notes.trim() && { notes: values.notes }),
  };
}

export const isWatching = ({ status, storefront_enabled }: TrackedSeller) =>
  status === "active" && storefront_enabled;

/**
 * Switching on sets both fields that isWatching tests. Switching off only pauses, so the
 * storefront setting is kept.
 */
export const watchPatch = (isOn: boolean): TrackedSellerChanges =>
  isOn ? { status: "active", storefront_enabled: true } : { status: "paused" };
