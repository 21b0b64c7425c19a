import { textOf } from "#core/api/api-error.ts";
import type { Notification } from "#core/api/records/notifications.ts";

interface KnownSeller {
  id: string;
  seller_id: string;
  display_name: string | null;
  keepa_name?: string | null;
}

export interface NamedNotification extends Pick<Notification, "title" | "body"> {
  /** Only set if the seller's name is known. */
  sellerId?: string;
}

const SELLER_ID_PATTERN = "A[A-Z0-9]{9,20}";
const WHOLE_ID = new RegExp(`^${SELLER_ID_PATTERN}$`);
const ID_WORDS = new RegExp(`\\b${SELLER_ID_PATTERN}\\b`, "g");
const SELLER_PAGE = /^\/competitors\/([\da-fA-F-]{36})(?:[/?]|$)/;

const usableName = ({ seller_id, display_name, keepa_name }: KnownSeller) =>
  [display_name?.trim(), keepa_name?.trim()].find(
    (name) => name && name.toUpperCase() !== seller_id.toUpperCase(),
  );

/** Adds the names of tracked sellers to a notification that only has their ids. */
export function nameSellers(
  { title, body, link, payload }: Pick<Notification, "title" | "body" | "link" | "payload">,
  sellers: readonly KnownSeller[] = [],
): NamedNotification {
  const nameOf = (id: string) =>
    sellers
      .filter(({ seller_id }) => seller_id.toUpperCase() === id.toUpperCase())
      .map(usableName)
      .find(Boolean);
  const withNames = (text: string) =>
    text.replace(ID_WORDS, (id, at: number) => {
      const name = nameOf(id);
      const isNamed = text.endsWith(`${name} (`, at) && text.startsWith(")", at + id.length);
      return name && !isNamed ? `${name} (${id})` : id;
    });

  const recordId = (textOf(payload?.competitor_id) ?? SELLER_PAGE.exec(link ?? "")?.[1])?.toLowerCase();
  const record = sellers.find(({ id }) => id.toLowerCase() === recordId);
  const sellerId = WHOLE_ID.exec(textOf(payload?.seller_id) ?? "")?.[0] ?? record?.seller_id;
  const name =
    textOf(payload?.seller_name)?.trim() || (record && usableName(record)) || (sellerId && nameOf(sellerId));

  const named = { title: name ? title : withNames(title), body: body && withNames(body) };
  if (!name || !sellerId) return named;
  return {
    ...named,
    sellerId,
    title: title.startsWith(`${sellerId}:`) ? name + title.slice(sellerId.length) : title,
  };
}
