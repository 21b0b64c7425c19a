/** The reads that the overview shares with the tabs it sums up. */
import { queryOptions } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";

export const historyQuery = (asin: string, days: number) =>
  queryOptions({ queryKey: qk.history(asin, days), queryFn: () => endpoints.history(asin, days) });

export const notesQuery = (asin: string) =>
  queryOptions({ queryKey: qk.notes(asin), queryFn: () => endpoints.notes(asin) });
