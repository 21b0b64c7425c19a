/*
 * Gives the Keepa tabs a shared profile prop and a figure that explains a missing value.
 */
import type { ComponentProps } from "react";
import type { KeepaBrandProfile } from "#core/api/records/brands.ts";
import { EntityStat } from "#features/sellers/entity-parts.tsx";

export interface ProfileProps {
  profile: KeepaBrandProfile;
}

/**
 * The props are spread last, so a caller's own reason replaces this one.
 */
export const KeepaStat = (props: ComponentProps<typeof EntityStat>) => (
  <EntityStat reason="Keepa had no value for this brand." {...props} />
);
