import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { useSearchParams } from "#core/session/router-hooks.ts";
import { type LeadRef, leadKey, newerLead, onPlane } from "../lead.ts";

/** The lead that the address names, until it is dismissed. */
function useLinkedLead() {
  const query = useSearchParams();
  const id = query.get("lead");
  const [dismissed, setDismissed] = useState<string | null>(null);
  const linked: LeadRef | null =
    id && id !== dismissed ? { id, plane: query.get("plane") === "keepa" ? "keepa" : "amazon" } : null;
  return { linked, dismiss: () => setDismissed(id) };
}

/** The lead in the inspector, as its newest record has it: of the list, of a save, or read again after a change. */
export function useOpenLead(rows: readonly PlaneLead[]) {
  const { linked, dismiss } = useLinkedLead();
  const [chosen, open] = useState<PlaneLead | null>(null);
  const wanted = chosen ?? linked;
  const { id, plane } = wanted ?? { id: "", plane: "amazon" };
  const read = useQuery({
    queryKey: qk.lead(id, plane),
    queryFn: () => endpoints.lead(id, plane).then(onPlane(plane)),
    initialData: chosen ?? undefined,
    enabled: wanted !== null,
    retry: false,
  });
  const isDeleted = isApiError(read.error) && read.error.kind === "not_found";

  const [shown, setShown] = useState<PlaneLead>();
  const isWanted = (lead?: PlaneLead): lead is PlaneLead =>
    lead !== undefined && wanted !== null && leadKey(lead) === leadKey(wanted);
  const [held, ...others] = [shown, rows.find(isWanted), read.data].filter(isWanted);
  const lead = held && others.reduce(newerLead, held);
  if (lead !== shown) setShown(lead);

  function close() {
    open(null);
    dismiss();
  }
  if (isDeleted && wanted && !lead) close();

  return { lead, isDeleted, open, close };
}
