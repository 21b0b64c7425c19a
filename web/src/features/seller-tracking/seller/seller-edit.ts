import type { TrackedSeller, TrackedSellerChanges } from "#core/api/records/seller-tracking.ts";
import { joinTags, splitTags } from "../seller-lists.ts";

type Described = Pick<TrackedSeller, "display_name" | "tags" | "notes">;

export const sellerEditValues = ({ display_name, tags, notes }: Described) => ({
  name: display_name ?? "",
  tags: joinTags(tags),
  notes: notes ?? "",
});

/** Only what differs from the stored seller, so that a colleague's change to another field stays. */
export function sellerEditPatch(
  seller: Described,
  typed: ReturnType<typeof sellerEditValues>,
): TrackedSellerChanges {
  const name = typed.name.trim();
  const tags = splitTags(typed.tags);
  return {
    ...(name !== (seller.display_name ?? "") && { display_name: name || null }),
    ...(tags.join() !== (seller.tags ?? []).join() && { tags }),
    ...(typed.notes.trim() !== (seller.notes ?? "").trim() && { notes: typed.notes }),
  };
}

export const isWatching = ({ status, storefront_enabled }: TrackedSeller) =>
  status === "active" && storefront_enabled;

export const watchPatch = (isOn: boolean): TrackedSellerChanges =>
  isOn ? { status: "active", storefront_enabled: true } : { status: "paused" };
