import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { createStore } from "#core/session/store.ts";
import type { LeadStatus } from "#ui/product/lead-status.ts";
import { stageOf } from "../lead-stages.ts";
import { leadKey } from "./lead.ts";

/** Where this window has last moved each lead to: what the page shows may still be the stage before. */
const ownMoves = createStore<ReadonlyMap<string, LeadStatus>>(new Map());

export const noteMove = (leads: readonly PlaneLead[], stage: LeadStatus) =>
  ownMoves.set(new Map([...ownMoves.get(), ...leads.map((lead) => [leadKey(lead), stage] as const)]));

export const isOwnMove = (lead: PlaneLead) => ownMoves.get().get(leadKey(lead)) === stageOf(lead);
