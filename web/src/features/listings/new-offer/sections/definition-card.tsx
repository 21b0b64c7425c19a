/*
 * Shows one product type definition as a card with its name, checksum status, main facts and
 * provenance. `getFacts` first reduces the definition to a few plain values, and the layout's
 * `getRows` then orders and labels them. The layouts also differ in how they treat gaps: Sleek
 * passes missing values on as they are, while Aura puts a phrase in their place.
 */
import type { ReactNode } from "react";
import type { ProductTypeDefinition } from "#core/api/records/listings.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { BadgeRow } from "../../parts/badges.tsx";
import { type Fact, ListingFactsList, ListingProvenanceLine } from "../../parts/facts.tsx";
import { humanizeCode } from "../../parts/format.ts";

/**
 * An empty `required` list joins to an empty string. `conditions` is undefined if the schema has
 * no `condition_type` values, because `?.` skips the whole chain, `join` included; labels "New"
 * and "Used" give "New, Used".
 */
const getFacts = ({ version, requirements, summary }: ProductTypeDefinition) => ({
  version,
  requirements: requirements && humanizeCode(requirements),
  required: summary.required.join(", "),
  conditions: summary.enums.condition_type?.map(({ label }) => label).join(", "),
  attributes: summary.property_count,
});

const CARD = byLayout<{
  renderChecksum: (verified?: boolean | null) => ReactNode;
  getRows: (facts: ReturnType<typeof getFacts>) => Fact[];
}>(
  {
    // Has three outcomes: true passes, false warns, and null or undefined renders nothing, because
    // the `typeof` check yields false.
    renderChecksum: (verified) =>
      typeof verified === "boolean" && (
        <StatusText tone={verified ? "pass" : "warn"}>
          {verified ? "Checksum verified" : "Checksum didn't match"}
        </StatusText>
      ),
    getRows: (facts) => [
      ["Version", facts.version],
      ["Requirements", facts.requirements],
      ["Required attributes", facts.required],
      ["Condition values", facts.conditions],
      ["Attributes", facts.attributes],
    ],
  },
  {
    // Has two outcomes: false, null and undefined all read as not verified.
    renderChecksum: (verified) => (
      <StatusText tone={verified ? "pass" : "unknown"}>
        {verified ? "Schema checksum verified" : "Checksum not verified"}
      </StatusText>
    ),
    // `||` also replaces the empty strings that `getFacts` can produce. The attribute count uses
    // `??` instead, so a count of 0 is shown as 0.
    getRows: (facts) => [
      ["Version", facts.version || "Not reported"],
      ["Requirements", facts.requirements],
      ["Attributes", facts.attributes ?? "Not reported"],
      ["Required", facts.required || "None listed"],
      ["Condition values", facts.conditions || "None"],
    ],
  },
);

export const ProductTypeDefinitionCard = ({ definition }: { definition: ProductTypeDefinition }) => (
  <div className="grid gap-1 rounded-card p-3 inset-ring inset-ring-line">
    <BadgeRow className="justify-between">
      <h3 className="font-semibold text-ink">{definition.display_name ?? definition.product_type}</h3>
      {CARD.renderChecksum(definition.checksum_verified)}
    </BadgeRow>
    <ListingFactsList rows={CARD.getRows(getFacts(definition))} />
    <ListingProvenanceLine provenance={definition.provenance} />
  </div>
);
