import type { IpRiskEvent } from "#core/api/records/ip-risk.ts";

/** An event that has no ID or chart yet. Events without a `kind` only provide context. */
export interface EventDraft
  extends Pick<IpRiskEvent, "type" | "title" | "detail">,
    Partial<Omit<IpRiskEvent, "type" | "title" | "detail" | "at" | "start" | "end">> {
  at: number;
  start?: number;
  end?: number;
}
