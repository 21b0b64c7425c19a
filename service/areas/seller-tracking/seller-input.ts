import type { ParsedSellerInput } from "#core/api/records/alerts.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { US_MARKETPLACE } from "#service/kernel/samples.ts";

const SELLER_ID_PATTERN = /^A[A-Z\d]{9,20}$/i;
/** Matches words such as "Adventures", which also have the format of a seller ID. */
const WORD_PATTERN = /^A[a-z]+$/;
const SELLER_LINK_PATTERN =
  /^(?:https?:\/\/)?(?:[\w-]+\.)*amazon(?:\.[a-z]{2,3}){1,2}\/(?:shops\/|\S*?[?&](seller|merchant|me|smid)=)([^/?&#\s]*)\S*$/i;
const LINK_KINDS: Record<string, string> = { seller: "profile_url", smid: "offer_url" };

export const INVALID_SELLER_MESSAGE =
  "That isn't a seller ID, or an Amazon link with seller=, me= or smid= in it.";
export const AMAZON_SELLER_MESSAGE = "This is Amazon itself, which has no storefront to track.";

/** Reads a seller ID or a link to a seller, without checking whether the seller exists. */
export function parseSellerInput(text: string): ParsedSellerInput | null {
  const [link, parameter = "", id = text.trim()] = SELLER_LINK_PATTERN.exec(text.trim()) ?? [];
  if (!SELLER_ID_PATTERN.test(id) || WORD_PATTERN.test(id)) return null;
  return {
    input_kind: link ? (LINK_KINDS[parameter.toLowerCase()] ?? "storefront_url") : "seller_id",
    seller_id: id.toUpperCase(),
    marketplace: US_MARKETPLACE.name,
    marketplace_id: US_MARKETPLACE.id,
  };
}

/** Reads a seller ID or a link to a seller, or refuses the request. */
export const requireSellerInput = (text: string) =>
  parseSellerInput(text) ?? rejectRequest(422, INVALID_SELLER_MESSAGE);
