/*
 * Puts seller names into notification texts that contain bare seller IDs. addSellerNames annotates
 * the IDs in the body, then asks findSeller which seller the notification is about. If that seller
 * has no known name, IDs in the title are annotated like those in the body. Otherwise an ID that
 * opens the title is replaced by the name.
 */
import { asString } from "#core/api/api-error.ts";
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

/**
 * Some ordinary words in capitals match too, such as "ABSOLUTELY". insertNames leaves them alone,
 * because no known seller has that ID.
 */
const SELLER_ID_PATTERN = "A[A-Z0-9]{9,20}";
const EXACT_SELLER_ID = new RegExp(`^${SELLER_ID_PATTERN}$`);
const ALL_SELLER_IDS = new RegExp(`\\b${SELLER_ID_PATTERN}\\b`, "g");
const SELLER_LINK = /^\/competitors\/([\da-fA-F-]{36})(?:[/?]|$)/;

/**
 * A blank name, or one that only repeats the seller ID, counts as no name, and `keepa_name` is
 * tried next.
 */
const findUsableName = ({ seller_id, display_name, keepa_name }: KnownSeller) =>
  [display_name?.trim(), keepa_name?.trim()].find(
    (name) => name && name.toUpperCase() !== seller_id.toUpperCase(),
  );

const findNameById = (sellers: readonly KnownSeller[], id: string) =>
  sellers
    .filter(({ seller_id }) => seller_id.toUpperCase() === id.toUpperCase())
    .map(findUsableName)
    .find(Boolean);

/** Returns the seller that a notification is about. */
function findSeller(
  { link, payload }: Pick<Notification, "link" | "payload">,
  sellers: readonly KnownSeller[],
) {
  const recordId = (asString(payload?.competitor_id) ?? SELLER_LINK.exec(link ?? "")?.[1])?.toLowerCase();
  const knownSeller = sellers.find(({ id }) => id.toLowerCase() === recordId);
  // The payload's ID is used only if the entire string is a seller ID.
  const sellerId = EXACT_SELLER_ID.exec(asString(payload?.seller_id) ?? "")?.[0] ?? knownSeller?.seller_id;
  const name =
    asString(payload?.seller_name)?.trim() ||
    (knownSeller && findUsableName(knownSeller)) ||
    (sellerId && findNameById(sellers, sellerId));
  return { sellerId, name };
}

/** Adds the name before each seller ID in a string, unless it's already there. */
const insertNames = (text: string, sellers: readonly KnownSeller[]) =>
  text.replace(ALL_SELLER_IDS, (id, index: number) => {
    const name = findNameById(sellers, id);
    // In "Acme (A123456789)", the text before the ID ends with "Acme (" and a ")" follows, so the
    // name isn't added twice.
    const isNamed = text.endsWith(`${name} (`, index) && text.startsWith(")", index + id.length);
    return name && !isNamed ? `${name} (${id})` : id;
  });

/** Adds the names of tracked sellers to a notification that only has their ids. */
export function addSellerNames(
  notification: Pick<Notification, "title" | "body" | "link" | "payload">,
  sellers: readonly KnownSeller[] = [],
): NamedNotification {
  const { title } = notification;
  const body = notification.body && insertNames(notification.body, sellers);
  const { sellerId, name } = findSeller(notification, sellers);
  if (!name) return { title: insertNames(title, sellers), body };
  if (!sellerId) return { title, body };
  // With the name "Acme", "A123456789: new offer" becomes "Acme: new offer". The ID isn't lost, as
  // it is returned separately.
  const namedTitle = title.startsWith(`${sellerId}:`) ? name + title.slice(sellerId.length) : title;
  return { title: namedTitle, body, sellerId };
}
