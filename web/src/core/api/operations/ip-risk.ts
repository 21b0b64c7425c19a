/*
 * Reads the IP risk of a product or an estimate for it, and defines the keys under which such
 * answers are stored.
 */
import { apiClient } from "../client.ts";
import { createKeyTable } from "../key-table.ts";
import type { IpRiskAssessment, IpRiskEstimate, IpRiskQuery } from "../records/ip-risk.ts";
import { path } from "./path.ts";

/**
 * The default comes after the spread, so `{ confirm: undefined }` is still sent as false.
 */
export const fetchIpRiskAssessment = (asin: string, query: IpRiskQuery & { confirm?: boolean }) =>
  apiClient.get<IpRiskAssessment>(path`/keepa/ip-risk/${asin}`, {
    query: { ...query, confirm: query.confirm ?? false },
  });

export const fetchIpRiskEstimate = (asin: string, query: IpRiskQuery, signal?: AbortSignal) =>
  apiClient.get<IpRiskEstimate>(path`/keepa/ip-risk/${asin}/estimate`, { query: { ...query }, signal });

const all = ["keepa", "ip-risk"] as const;

export const ipRiskKeys = createKeyTable({
  all,
  // `confirmed` is part of the key, so answers with and without confirmation stay apart.
  assessment: (asin: string, query: IpRiskQuery, confirmed: boolean) => [
    ...all,
    asin,
    "assessment",
    query,
    confirmed,
  ],
  estimate: (asin: string, query: IpRiskQuery) => [...all, asin, "estimate", query],
  brand: (brand: string, query: IpRiskQuery) => [...all, "brand", brand, query],
});
