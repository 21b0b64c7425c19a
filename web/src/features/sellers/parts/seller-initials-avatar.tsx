/*
 * Draws a round badge with a seller's initials, hidden from screen readers.
 */
import { sellerInitials } from "./initials.ts";

const SIZES = { sm: "size-7 text-meta", md: "size-10 text-label" };

interface AvatarProps {
  /**
   * With null, the letters come from the second and third characters of `id`.
   */
  name: string | null;
  id: string;
  size?: keyof typeof SIZES;
}

export const SellerInitialsAvatar = ({ name, id, size = "sm" }: AvatarProps) => (
  <span
    aria-hidden="true"
    className={`grid shrink-0 place-items-center rounded-pill bg-well font-semibold text-ink-2 sleek:hidden ${SIZES[size]}`}
  >
    {sellerInitials(name, id)}
  </span>
);
