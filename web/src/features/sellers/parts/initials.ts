export function sellerInitials(name: string | null | undefined, sellerId: string): string {
  const [firstWord, secondWord] = name?.match(/[\p{L}\p{N}]+/gu) ?? [];
  if (!firstWord) return sellerId.slice(1, 3).toUpperCase();
  // Spread the words, so that letters outside the basic Unicode range aren't cut in half.
  if (!secondWord) return [...firstWord].slice(0, 2).join("").toUpperCase();
  return `${[...firstWord][0]}${[...secondWord][0]}`.toUpperCase();
}

/** Returns the initials for a seller's title. A title such as "Seller A1B2…" means that the seller has no name. */
export const profileInitials = (title: string, sellerId: string) =>
  sellerInitials(title === `Seller ${sellerId}` ? null : title, sellerId);
