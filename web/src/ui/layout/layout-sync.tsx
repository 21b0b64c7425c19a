import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useMemo, useRef } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { MeRecord } from "#core/api/records/account.ts";
import { usePathname } from "#core/page/router-hooks.ts";
import { useAuthOrNull } from "#core/session/desktop-auth-context.tsx";
import { decideLayoutSync, type LayoutDecision, type ServerLayout } from "./decide-sync.ts";
import { isLayoutName } from "./layouts.ts";
import {
  applyLayoutRecord,
  isOwnLayoutWrite,
  type LayoutRecord,
  readLayoutRecord,
  useLayout,
} from "./store.ts";

const timeOf = (text: string | null | undefined): number | null => (text ? Date.parse(text) : null);

const serverLayoutOf = (me: MeRecord): ServerLayout => ({
  layout: isLayoutName(me.ui_layout) ? me.ui_layout : null,
  changedAt: timeOf(me.ui_layout_changed_at),
});

const identityOf = (me: MeRecord | null): string | null => me && `${me.user_id} ${me.organization_id}`;

/** Returns the user's record, or null if the server doesn't store layouts. */
function useMeWithLayout(): MeRecord | null {
  const me = useAuthOrNull()?.me ?? null;
  return me?.ui_layout === undefined ? null : me;
}

export function useLayoutDecision(): LayoutDecision | null {
  const me = useMeWithLayout();
  const { record } = useLayout();
  return useMemo(() => me && decideLayoutSync(record, serverLayoutOf(me)), [me, record]);
}

/**
 * Increases whenever a layout is sent to the server or adopted from it. This is used to recognize outdated responses.
 */
let generation = 0;

/** Syncs the layout between this device and the server. */
export function LayoutSync() {
  const me = useMeWithLayout();
  const { record } = useLayout();
  const decision = useLayoutDecision();
  const cache = useQueryClient();
  const page = usePathname();
  const lastPage = useRef(page);
  const identity = useRef<string | null>(null);
  const seen = useRef<string | null>(null);
  const inFlight = useRef<string | null>(null);

  useEffect(() => {
    identity.current = identityOf(me);

    async function push(sent: LayoutRecord, isOwn: boolean, person: MeRecord) {
      const key = `${sent.layout} ${sent.changedAt}`;
      if (inFlight.current === key) return;
      inFlight.current = key;
      const turn = ++generation;
      // The server only accepts choices that are newer than its own, and its clock may be ahead of ours.
      const time = isOwn
        ? Math.max(sent.changedAt, (serverLayoutOf(person).changedAt ?? 0) + 1)
        : sent.changedAt;
      try {
        const answer = await endpoints.putInterface({
          layout: sent.layout,
          changed_at: new Date(time).toISOString(),
        });
        const stored = readLayoutRecord();
        const isOutdated =
          turn !== generation ||
          identity.current !== identityOf(person) ||
          (stored && (stored.layout !== sent.layout || stored.changedAt !== sent.changedAt));
        if (!isLayoutName(answer?.layout) || isOutdated) return;
        applyLayoutRecord({
          layout: answer.layout,
          changedAt: timeOf(answer.changed_at) ?? time,
          synced: true,
        });
        cache.setQueriesData<MeRecord>({ queryKey: ["me"] }, (cached) =>
          cached?.user_id && identityOf(cached) === identityOf(person)
            ? { ...cached, ui_layout: answer.layout, ui_layout_changed_at: answer.changed_at }
            : cached,
        );
      } catch {
        // The choice is still marked as unsynced, so it's sent again after the next change.
      } finally {
        if (inFlight.current === key) inFlight.current = null;
      }
    }

    if (!me || !decision) {
      seen.current = null;
      return;
    }
    const server = `${identityOf(me)} ${me.ui_layout} ${me.ui_layout_changed_at}`;
    const isNews = server !== seen.current;
    const isArriving = seen.current === null || page !== lastPage.current;
    const isOwn = record !== null && !record.synced && isOwnLayoutWrite(record);
    lastPage.current = page;
    // Changing the layout recreates every form, so wait until the user has left the page.
    if (isNews && !isOwn && decision.action === "adopt" && !isArriving) return;
    seen.current = server;

    if (isOwn) push(record, true, me);
    else if (isNews && decision.action === "push") push(decision.record, false, me);
    else if (isNews && decision.action === "adopt") {
      generation++;
      applyLayoutRecord(decision.record);
    }
  }, [me, record, decision, cache, page]);

  return null;
}
