import type { ParsedSellerInput } from "#core/api/records/alerts.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { US } from "#service/kernel/samples.ts";

const SELLER_ID = /^A[A-Z\d]{9,20}$/i;
/** Matches words such as "Adventures", which also have the format of a seller ID. */
const WORD = /^A[a-z]+$/;
const SELLER_LINK =
  /^(?:https?:\/\/)?(?:[\w-]+\.)*amazon(?:\.[a-z]{2,3}){1,2}\/(?:shops\/|\S*?[?&](seller|merchant|me|smid)=)([^/?&#\s]*)\S*$/i;
const LINK_KINDS: Record<string, string> = { seller: "profile_url", smid: "offer_url" };

export const NOT_A_SELLER = "That isn't a seller ID, or an Amazon link with seller=, me= or smid= in it.";
export const IS_AMAZON = "This is Amazon itself, which has no storefront to track.";

/** Reads a seller ID or a link to a seller, without checking whether the seller exists. */
export function readSellerInput(text: string): ParsedSellerInput | null {
  const [link, parameter = "", id = text.trim()] = SELLER_LINK.exec(text.trim()) ?? [];
  if (!SELLER_ID.test(id) || WORD.test(id)) return null;
  return {
    input_kind: link ? (LINK_KINDS[parameter.toLowerCase()] ?? "storefront_url") : "seller_id",
    seller_id: id.toUpperCase(),
    marketplace: US.name,
    marketplace_id: US.id,
  };
}

/** Reads a seller ID or a link to a seller, or refuses the request. */
export const demandSellerInput = (text: string) => readSellerInput(text) ?? refuse(422, NOT_A_SELLER);
