import type { SellerLookupResult } from "#core/api/records/sellers.ts";
import { formatInteger } from "#ui/format.ts";
import { Panel } from "#ui/panel.tsx";
import { StatusText } from "#ui/tone.tsx";
import { ButtonLink, LIST_LINE } from "../parts/cells.tsx";
import { sellerLink } from "../seller-links.ts";
import { SellerProfilesTable } from "../table/seller-profiles-table.tsx";

const LOOKUP_STATUS_LABELS = {
  not_in_keepa: "Not in Keepa",
  invalid: "Not a seller ID or link",
  amazon: "Amazon retail",
  blocked: "Awaiting authorization",
  found: "Found",
};

export function SellerLookupResults({ lookup: { rows } }: { lookup: SellerLookupResult }) {
  // A seller that was entered twice is one row.
  const found = new Map(
    rows.flatMap(({ profile }) => (profile ? [[profile.seller_id, profile] as const] : [])),
  );
  const missing = rows.flatMap((row, place) => (row.profile ? [] : { ...row, place }));
  return (
    <section aria-label="Lookup results" className="grid gap-4">
      {found.size > 0 && <SellerProfilesTable rows={[...found.values()]} caption="Sellers found" />}
      {missing.length > 0 && (
        <Panel
          flush
          title={`${formatInteger(missing.length)} ${missing.length === 1 ? "entry" : "entries"} without a Keepa profile`}
        >
          <ul aria-label="Entries not found">
            {missing.map(({ place, input, seller_id, status, reason }) => (
              <li key={place} className={`${LIST_LINE} flex-wrap`}>
                <span className="min-w-36 break-all font-medium">{seller_id ?? input}</span>
                <StatusText tone={status === "blocked" ? "warn" : "unknown"}>
                  {LOOKUP_STATUS_LABELS[status]}
                </StatusText>
                <span className="text-ink-2">{reason}</span>
                {status === "blocked" && seller_id && (
                  <ButtonLink href={sellerLink(seller_id)} variant="link">
                    Open what your workspace observed
                  </ButtonLink>
                )}
              </li>
            ))}
          </ul>
        </Panel>
      )}
    </section>
  );
}
