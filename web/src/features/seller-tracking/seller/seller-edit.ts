import type { TrackedSeller, TrackedSellerChanges } from "#core/api/records/seller-tracking.ts";
import { joinTags, splitTags } from "../seller-lists.ts";

type SellerEdit = ReturnType<typeof sellerEditValues>;

export const sellerEditValues = ({
  display_name,
  tags,
  notes,
}: Pick<TrackedSeller, "display_name" | "tags" | "notes">) => ({
  name: display_name ?? "",
  tags: joinTags(tags),
  notes: notes ?? "",
});

/** Only includes edited fields, so that a colleague's changes to other fields are kept. */
export function sellerEditPatch(typed: SellerEdit, before: SellerEdit): TrackedSellerChanges {
  const name = typed.name.trim();
  const tags = splitTags(typed.tags);
  return {
    ...(name !== before.name && { display_name: name || null }),
    ...(tags.join() !== splitTags(before.tags).join() && { tags }),
    ...(typed.notes.trim() !== before.notes.trim() && { notes: typed.notes }),
  };
}

export const isWatching = ({ status, storefront_enabled }: TrackedSeller) =>
  status === "active" && storefront_enabled;

export const watchPatch = (isOn: boolean): TrackedSellerChanges =>
  isOn ? { status: "active", storefront_enabled: true } : { status: "paused" };
