import { useQueryClient } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { keepaErrorText, keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import type { KeepaBrandProfile } from "#core/api/records/brands.ts";
import { useKeepaTokenConfirm } from "#features/keepa/use-keepa-token-confirm.tsx";
import { replaceQueryData } from "#ui/hooks/use-write.ts";
import { normalizeBrandKey } from "../brand-key.ts";

interface ResearchOptions {
  /** The name under which the page loads the profile. The response may spell it differently. */
  pageBrand?: string;
  successMessage?: (profile: KeepaBrandProfile) => string;
  onDone?: (profile: KeepaBrandProfile) => void;
}

export type KeepaBrandResearch = ReturnType<typeof useKeepaBrandResearch>;

/**
 * Researches a brand through Keepa. This costs tokens, so the result is stored, and a toast reports it, even if the
 * user has left the view.
 */
export function useKeepaBrandResearch({
  pageBrand,
  successMessage = ({ brand }) => `Researched ${brand} through Keepa`,
  onDone,
}: ResearchOptions) {
  const queryClient = useQueryClient();
  const cacheProfile = (name: string, profile: KeepaBrandProfile) =>
    replaceQueryData(queryClient, qk.brandProfile(name), profile);
  return useKeepaTokenConfirm(
    {
      key: ["brands", "research"],
      send: endpoints.researchBrandKeepa,
      isSameArgs: (a, b) => normalizeBrandKey(a) === normalizeBrandKey(b),
      invalidates: [qk.recentBrands, qk.brandWatchlist],
      successMessage,
      errorMessage: (error) => keepaTokenEstimate(error) === null && keepaErrorText(error),
      onSuccess: (profile) => cacheProfile(profile.brand, profile),
    },
    (profile) => {
      if (pageBrand) cacheProfile(pageBrand, profile);
      onDone?.(profile);
    },
  );
}
