import { useQueryClient } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { keepaErrorText, keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import type { KeepaBrandProfile } from "#core/api/records/brands.ts";
import { useKeepaTokenConfirm } from "#features/keepa/use-keepa-token-confirm.tsx";
import { storeAnswer } from "#ui/hooks/use-write.ts";
import { normalizeBrandKey } from "../brand-key.ts";

interface ResearchOptions {
  /** The name under which the page loads the profile. The response may spell it differently. */
  pageBrand?: string;
  says?: (profile: KeepaBrandProfile) => string;
  onDone?: (profile: KeepaBrandProfile) => void;
}

export type KeepaBrandResearch = ReturnType<typeof useKeepaBrandResearch>;

/**
 * Researches a brand through Keepa. This costs tokens, so the result is stored, and a toast reports it, even if the
 * user has left the view.
 */
export function useKeepaBrandResearch({
  pageBrand,
  says = ({ brand }) => `Researched ${brand} through Keepa`,
  onDone,
}: ResearchOptions) {
  const cache = useQueryClient();
  const keep = (name: string, profile: KeepaBrandProfile) =>
    storeAnswer(cache, qk.brandProfile(name), profile);
  return useKeepaTokenConfirm(
    {
      key: ["brands", "research"],
      send: endpoints.researchBrandKeepa,
      isSameThing: (a, b) => normalizeBrandKey(a) === normalizeBrandKey(b),
      refreshes: [qk.recentBrands, qk.brandWatchlist],
      says,
      fails: (error) => keepaTokenEstimate(error) === null && keepaErrorText(error),
      onSuccess: (profile) => keep(profile.brand, profile),
    },
    (profile) => {
      if (pageBrand) keep(pageBrand, profile);
      onDone?.(profile);
    },
  );
}
