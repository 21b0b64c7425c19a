export function sellerInitials(name: string | null | undefined, sellerId: string): string {
  const [first, second] = (name?.match(/[\p{L}\p{N}]+/gu) ?? []).map((word) => [...word]);
  const letters = first ? [first[0], second ? second[0] : first[1]].join("") : sellerId.slice(1, 3);
  return letters.toUpperCase();
}

/** Returns the initials for a seller's title. A title such as "Seller A1B2…" means that the seller has no name. */
export const profileInitials = (title: string, sellerId: string) =>
  sellerInitials(title === `Seller ${sellerId}` ? null : title, sellerId);
