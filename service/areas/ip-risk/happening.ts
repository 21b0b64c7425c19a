import type { IpRiskEvent } from "#core/api/records/ip-risk.ts";

/** An event before it gets its ID and chart. Without a `kind`, it's context. */
export interface Happening
  extends Pick<IpRiskEvent, "type" | "title" | "detail">,
    Partial<Omit<IpRiskEvent, "type" | "title" | "detail" | "at" | "start" | "end">> {
  at: number;
  start?: number;
  end?: number;
}
