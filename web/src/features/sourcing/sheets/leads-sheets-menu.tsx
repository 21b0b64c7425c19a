/*
 * Puts a Google Sheets button with a popover on the leads list. The popover either explains that
 * Keepa leads aren't sent, or lists the user's sheets with a Send button for each. The leads to
 * send come from the list's selection and are fixed when the menu's content mounts. A sheet can
 * also be added from the same popover.
 */
import { Sheet } from "lucide-react";
import { useState } from "react";
import { needsConnection } from "#core/api/api-error.ts";
import type { DataPlane } from "#core/api/plane.ts";
import { isOutage } from "#core/page/recovery.ts";
import { useSendLeadsToSheet, useSheetsTargets } from "#features/integrations/sheets-targets-data.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import {
  Popover,
  PopoverContent,
  PopoverDescription,
  PopoverHeader,
  PopoverTitle,
  PopoverTrigger,
} from "#ui/overlay/popover.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { ConnectSheetsNotice, NewSheetsTarget, OpenSheetLink } from "./new-sheets-target.tsx";

interface Selection {
  /** The selected Amazon research leads. If undefined, all leads are sent. */
  leadIds?: string[];
}

export function LeadsSheetsMenu({ leadIds, plane }: Selection & { plane: DataPlane }) {
  // An empty array and undefined differ here. Undefined means nothing is selected, so all leads
  // can be sent; an empty array means the selection contains no Amazon research leads, so there is
  // nothing to send and the notice is shown.
  const hasOnlyKeepa = plane === "keepa" || leadIds?.length === 0;
  const label = hasOnlyKeepa ? "Google Sheets and Keepa leads" : "Send leads to Google Sheets";
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button type="button" aria-label={label}>
          <Sheet aria-hidden="true" />
          Google Sheets
        </Button>
      </PopoverTrigger>
      <PopoverContent
        align="end"
        collisionPadding={16}
        aria-label={label}
        className="max-h-(--radix-popover-content-available-height) w-96 overflow-y-auto"
      >
        {hasOnlyKeepa ? <KeepaLeadsSheetsNotice /> : <SendLeadsToSheetMenu leadIds={leadIds} />}
      </PopoverContent>
    </Popover>
  );
}

const KeepaLeadsSheetsNotice = () => (
  <PopoverHeader>
    <PopoverTitle>Keepa leads aren't sent to Google Sheets</PopoverTitle>
    <PopoverDescription>
      Sheets sync sends your Amazon research leads. To put these Keepa leads in a sheet, use Export CSV (it
      downloads this Keepa list) and import the file into your sheet.
    </PopoverDescription>
  </PopoverHeader>
);

/** Keeps the selection from when the menu was opened. */
function SendLeadsToSheetMenu(props: Selection) {
  // `useState` reads its argument on the first render only, so later changes to the selection
  // don't alter what an open menu says or sends.
  const [leadIds] = useState(props.leadIds);
  // Because of the `[]` default, `targets` is also empty while loading and after a failed load,
  // which is why the empty state below checks `isPending` and `error` too. An outage gets an error
  // with a retry. Any other error leaves the "No sheets yet" text, and a missing connection adds
  // the connect notice.
  const { data: targets = [], isPending, error, refetch } = useSheetsTargets();
  // All rows share this one action. `pendingInputs` shows which sheet's button is loading, while
  // `pending` disables every Send button until the send is finished.
  const send = useSendLeadsToSheet(leadIds);
  const selectionLabel = leadIds ? formatCount(leadIds.length, "selected lead") : "all leads";
  // The `group/sheets` class lets the "No sheets yet" text react to its siblings: it hides once
  // the group contains a `fieldset`, which is the root element of the form that `NewSheetsTarget`
  // opens. Giving that form a different root element would leave the text visible above it.
  return (
    <div className="group/sheets grid grid-cols-1 gap-3">
      <PopoverHeader>
        <PopoverTitle>Send {selectionLabel} to a Google Sheet</PopoverTitle>
        <PopoverDescription>
          Rows already in the sheet are updated (matched on ASIN) and new leads are added below.
        </PopoverDescription>
      </PopoverHeader>
      {isPending && (
        <p role="status" className="text-ink-3">
          Loading your sheets…
        </p>
      )}
      {!isPending &&
        targets.length === 0 &&
        (error && isOutage(error) ? (
          <ErrorState dataName="your sheets" error={error} onRetry={refetch} />
        ) : (
          <p className="text-ink-2 group-has-[fieldset]/sheets:hidden">No sheets yet. Configure one below.</p>
        ))}
      {targets.length > 0 && (
        <ul aria-label="Your Google Sheets" className="divide-y divide-rule border-rule border-y">
          {targets.map(({ id, name, sheet_name, scope, url }) => (
            <li key={id} className="flex items-center gap-1.5 py-2">
              <div className="min-w-0 flex-1">
                <p className="truncate font-medium text-ink">{name}</p>
                <p className="truncate text-ink-3 text-label">
                  {sheet_name} · {scope === "personal" ? "only you" : "workspace"}
                </p>
              </div>
              <OpenSheetLink url={url} label={`Open ${name} in Google Sheets`} />
              <Button
                type="button"
                variant="secondary"
                size="sm"
                aria-label={`Send ${selectionLabel} to ${name}`}
                loading={send.pendingInputs.some((target) => target.id === id)}
                disabled={send.pending}
                onClick={() => send.run({ id, name })}
              >
                Send
              </Button>
            </li>
          ))}
        </ul>
      )}
      {[error, send.error].some(needsConnection) && <ConnectSheetsNotice />}
      <NewSheetsTarget className="w-full" />
    </div>
  );
}
