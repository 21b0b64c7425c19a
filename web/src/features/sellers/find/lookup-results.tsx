/*
 * Shows the outcome of a seller lookup in two parts: a table of the profiles found, and a list of
 * the entries that have none, each with its status and reason. Whether a row has a profile decides
 * where it goes, not its status. Either part is left out when it would be empty.
 */
import type { LookupStatus, SellerLookupResult } from "#core/api/records/sellers.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Panel } from "#ui/page/panel.tsx";
import { LIST_ROW_STYLE } from "../parts/cells.tsx";
import { SellerProfilesTable } from "../table/seller-profiles-table.tsx";

/**
 * The `Record` type requires a label for each status, so adding one to `LookupStatus` fails to
 * compile until it has a text here.
 */
const LOOKUP_STATUS_LABELS: Record<LookupStatus, string> = {
  not_in_keepa: "Not in Keepa",
  invalid: "Not a seller ID or link",
  amazon: "Amazon retail",
  blocked: "Awaiting authorization",
  found: "Found",
};

export function SellerLookupResults({ lookup: { rows } }: { lookup: SellerLookupResult }) {
  // A seller that was entered twice is only shown once.
  const profiles = rows.map(({ profile }) => profile).filter((profile) => profile !== null);
  // A map keeps the position of a key's first entry, so entering A, B, A gives the rows A, B.
  const profileById = new Map(profiles.map((profile) => [profile.seller_id, profile]));
  // The index is added before filtering and serves as the key, because the same wrong text can be
  // entered twice. Such repeats are listed and counted separately, unlike repeated profiles.
  const missingEntries = rows.map((row, index) => ({ ...row, index })).filter(({ profile }) => !profile);
  // A blocked entry links to the seller's page only if its ID is known, since the link is built
  // from it.
  return (
    <section aria-label="Lookup results" className="grid gap-4">
      {profileById.size > 0 && (
        <SellerProfilesTable rows={[...profileById.values()]} caption="Sellers found" />
      )}
      {missingEntries.length > 0 && (
        <Panel
          flush
          title={`${formatInteger(missingEntries.length)} ${missingEntries.length === 1 ? "entry" : "entries"} without a Keepa profile`}
        >
          <ul aria-label="Entries not found" className="grid grid-cols-[fit-content(40%)_auto_1fr] gap-x-6">
            {missingEntries.map(({ index, input, seller_id, status, reason }) => (
              <li
                key={index}
                className={mergeClasses(LIST_ROW_STYLE, "col-span-full grid grid-cols-subgrid gap-x-6")}
              >
                <span className="break-all font-medium">{seller_id ?? input}</span>
                <StatusText tone={status === "blocked" ? "warn" : "unknown"}>
                  {LOOKUP_STATUS_LABELS[status]}
                </StatusText>
                <span className="flex flex-wrap items-center gap-x-4 text-ink-2">
                  {reason}
                  {status === "blocked" && seller_id && (
                    <LinkButton href={sellerLink(seller_id)} variant="link">
                      Open what your workspace observed
                    </LinkButton>
                  )}
                </span>
              </li>
            ))}
          </ul>
        </Panel>
      )}
    </section>
  );
}
