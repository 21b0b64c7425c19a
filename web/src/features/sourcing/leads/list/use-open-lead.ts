import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { type AddressForm, useAddressState } from "#ui/hooks/use-address-state.ts";
import { type LeadRef, leadKey, newerLead, onPlane } from "../lead.ts";

export function leadIn(query: URLSearchParams): LeadRef | null {
  const id = query.get("lead");
  return id ? { id, plane: query.get("plane") === "keepa" ? "keepa" : "amazon" } : null;
}

interface Wanted {
  linked: LeadRef | null;
  chosen: PlaneLead | null;
}

/** A link can open a lead, but opening a row doesn't change the URL. */
const ADDRESS: AddressForm<Wanted> = {
  read: (query) => ({ linked: leadIn(query) }),
  write: () => ({}),
};

/**
 * Returns the lead in the inspector. This is always its newest record, whether that comes from the list, a save or a
 * refetch.
 */
export function useOpenLead(rows: readonly PlaneLead[]) {
  const [{ linked, chosen }, change] = useAddressState<Wanted>({ linked: null, chosen: null }, ADDRESS);
  const wanted = chosen ?? linked;
  const { id, plane } = wanted ?? { id: "", plane: "amazon" };
  const read = useQuery({
    queryKey: qk.lead(id, plane),
    queryFn: () => endpoints.lead(id, plane).then(onPlane(plane)),
    initialData: chosen ?? undefined,
    // Refetch the lead right away. The row may be minutes old, and a colleague may have bought the product since.
    initialDataUpdatedAt: 0,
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

  const open = (next: PlaneLead | null) => change({ linked: null, chosen: next });
  const close = () => open(null);
  if (isDeleted && wanted && !lead) close();

  return { lead, isDeleted, open, close };
}
