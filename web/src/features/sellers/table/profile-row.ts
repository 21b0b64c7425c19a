/*
 * Derives the texts and links that the table, card and buttons share, so that they agree on a
 * seller's name and tracking state.
 */
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import type { TrackedSellers } from "../use-track-sellers.ts";

/**
 * An empty name also falls back to the ID.
 */
export const getSellerName = ({ name, seller_id }: KeepaSellerProfile) => name || seller_id;

export const formatIdAndCountry = ({
  seller_id,
  country,
}: Pick<KeepaSellerProfile, "seller_id" | "country">) => (country ? `${seller_id} · ${country}` : seller_id);

/**
 * Both values are needed: markIfTracked can set tracked while competitor_id is still null, and
 * then there is no page to link to.
 */
export const getTrackingLink = ({ tracked, competitor_id }: KeepaSellerProfile) =>
  tracked && competitor_id ? trackedSellerLink(competitor_id) : undefined;

/** Marks a seller as tracked if the tracking started after the row was loaded. */
export const markIfTracked = (row: KeepaSellerProfile, trackedSellers: TrackedSellers): KeepaSellerProfile =>
  trackedSellers.has(row.seller_id)
    ? { ...row, tracked: true, competitor_id: row.competitor_id ?? trackedSellers.get(row.seller_id) }
    : row;
