import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import { getLeadKey, getNewerLead, type LeadRef, withPlane } from "../lead.ts";

export function getLinkedLead(query: URLSearchParams): LeadRef | null {
  const id = query.get("lead");
  return id ? { id, plane: query.get("plane") === "keepa" ? "keepa" : "amazon" } : null;
}

interface OpenLeadState {
  linkedLead: LeadRef | null;
  chosenLead: PlaneLead | null;
}

/** A link can open a lead, but opening a row doesn't change the URL. */
const URL_FORMAT: UrlFormat<OpenLeadState> = {
  read: (query) => ({ linkedLead: getLinkedLead(query) }),
  write: () => ({}),
};

function findNewestRecord([first, ...others]: PlaneLead[]): PlaneLead | undefined {
  return first && others.reduce(getNewerLead, first);
}

/**
 * Returns the lead in the inspector. This is always its newest record, whether that comes from the list, a save or a
 * refetch.
 */
export function useOpenLead(rows: readonly PlaneLead[]) {
  const [{ linkedLead, chosenLead }, setOpenLeadState] = useUrlState<OpenLeadState>(
    { linkedLead: null, chosenLead: null },
    URL_FORMAT,
  );
  const requestedLead = chosenLead ?? linkedLead;
  const { id, plane } = requestedLead ?? { id: "", plane: "amazon" };
  const query = useQuery({
    queryKey: qk.lead(id, plane),
    queryFn: () => endpoints.lead(id, plane).then(withPlane(plane)),
    initialData: chosenLead ?? undefined,
    // Refetch the lead right away. The row may be minutes old, and a colleague may have bought the product since.
    initialDataUpdatedAt: 0,
    enabled: requestedLead !== null,
    retry: false,
  });
  const isDeleted = isApiError(query.error) && query.error.kind === "not_found";

  const [shownLead, setShownLead] = useState<PlaneLead>();
  const isRequested = (lead?: PlaneLead): lead is PlaneLead =>
    lead !== undefined && requestedLead !== null && getLeadKey(lead) === getLeadKey(requestedLead);
  const lead = findNewestRecord([shownLead, rows.find(isRequested), query.data].filter(isRequested));
  if (lead !== shownLead) setShownLead(lead);

  const open = (next: PlaneLead | null) => setOpenLeadState({ linkedLead: null, chosenLead: next });
  const close = () => open(null);
  if (isDeleted && requestedLead && !lead) close();

  return { lead, isDeleted, open, close };
}
