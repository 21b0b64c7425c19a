/*
 * Reads the overview, campaigns and blocklist through React Query, so components that use the same
 * hook share one cached result.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";

export const useReviewOverview = () =>
  useQuery({ queryKey: qk.reviewOverview, queryFn: endpoints.reviewOverview });

export const useReviewCampaigns = () =>
  useQuery({ queryKey: qk.reviewCampaigns, queryFn: endpoints.reviewCampaigns });

export const useReviewBlocklist = () =>
  useQuery({ queryKey: qk.reviewBlocklist, queryFn: endpoints.reviewBlocklist });
