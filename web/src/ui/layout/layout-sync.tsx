/*
 * Keeps the layout on this device and the one in the user's server record in step.
 * `decideLayoutSync` compares the two, and the effect in `LayoutSync` acts on the result: it sends
 * a local choice, adopts the server's or does nothing. Refs remember the last server state
 * handled, the last page and the request in flight, so rerenders don't repeat work. An answer from
 * the server is stored only if nothing newer has happened since the request.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useMemo, useRef } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { MeRecord } from "#core/api/records/account.ts";
import { usePathname } from "#core/page/router-hooks.ts";
import { useAuthOrNull } from "#core/session/desktop-auth-context.tsx";
import { useLatestCallback } from "../hooks/use-latest-callback.ts";
import { decideLayoutSync, type LayoutDecision, type ServerLayout } from "./decide-sync.ts";
import { isLayoutName } from "./layouts.ts";
import {
  applyLayoutRecord,
  isOwnLayoutWrite,
  type LayoutRecord,
  readLayoutRecord,
  useLayout,
} from "./store.ts";

const parseTimestamp = (text: string | null | undefined): number | null => (text ? Date.parse(text) : null);

/**
 * A layout name this client doesn't know becomes null, as if the server had no choice.
 */
const getServerLayout = (me: MeRecord): ServerLayout => ({
  layout: isLayoutName(me.ui_layout) ? me.ui_layout : null,
  changedAt: parseTimestamp(me.ui_layout_changed_at),
});

const getIdentity = (me: MeRecord | null): string | null => me && `${me.user_id} ${me.organization_id}`;

/** Returns the user's record, or null if the server doesn't store layouts. */
function useMeWithLayout(): MeRecord | null {
  const me = useAuthOrNull()?.me ?? null;
  // Undefined means the server lacks the field; null means it has the field but no choice yet,
  // which must still lead to a decision.
  return me?.ui_layout === undefined ? null : me;
}

export function useLayoutDecision(): LayoutDecision | null {
  const me = useMeWithLayout();
  const { record } = useLayout();
  return useMemo(() => me && decideLayoutSync(record, getServerLayout(me)), [me, record]);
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
  const queryClient = useQueryClient();
  const page = usePathname();
  const lastPage = useRef(page);
  const identity = useRef<string | null>(null);
  const lastServerState = useRef<string | null>(null);
  const pendingKey = useRef<string | null>(null);

  const pushLayout = useLatestCallback(
    async (sentRecord: LayoutRecord, changedAt: number, user: MeRecord) => {
      const key = `${sentRecord.layout} ${sentRecord.changedAt}`;
      // The effect can run again while the same choice is being sent, for example when the user's
      // record reloads.
      if (pendingKey.current === key) return;
      pendingKey.current = key;
      const requestGeneration = ++generation;
      try {
        const response = await endpoints.putInterface({
          layout: sentRecord.layout,
          changed_at: new Date(changedAt).toISOString(),
        });
        const storedRecord = readLayoutRecord();
        // Compares with the record as it was stored, not with the time that was sent, which may
        // have been raised.
        const hasNewChoice =
          storedRecord &&
          (storedRecord.layout !== sentRecord.layout || storedRecord.changedAt !== sentRecord.changedAt);
        const isOutdated =
          requestGeneration !== generation || identity.current !== getIdentity(user) || hasNewChoice;
        if (!isLayoutName(response?.layout) || isOutdated) return;
        applyLayoutRecord({
          layout: response.layout,
          changedAt: parseTimestamp(response.changed_at) ?? changedAt,
          synced: true,
        });
        // The "me" prefix also matches entries that aren't user records, so only those with the
        // same user and organization are changed.
        queryClient.setQueriesData<MeRecord>({ queryKey: ["me"] }, (cached) =>
          cached?.user_id && getIdentity(cached) === getIdentity(user)
            ? { ...cached, ui_layout: response.layout, ui_layout_changed_at: response.changed_at }
            : cached,
        );
      } catch {
        // The choice is still marked as unsynced, so it's sent again after the next change.
      } finally {
        // A newer request may have set its own key by now, which must stay.
        if (pendingKey.current === key) pendingKey.current = null;
      }
    },
  );

  useEffect(() => {
    // Set before the early return, so that an answer arriving after sign-out no longer matches its
    // user.
    identity.current = getIdentity(me);
    if (!me || !decision) {
      // The next user record then counts as a first sync and can be adopted at once.
      lastServerState.current = null;
      return;
    }
    const serverState = `${getIdentity(me)} ${me.ui_layout} ${me.ui_layout_changed_at}`;
    const hasServerChanged = serverState !== lastServerState.current;
    const isFirstSync = lastServerState.current === null;
    const hasLeftPage = page !== lastPage.current;
    const isOwnChoice = record !== null && !record.synced && isOwnLayoutWrite(record);
    lastPage.current = page;
    const shouldPush = hasServerChanged && decision.action === "push";
    const shouldAdopt = hasServerChanged && decision.action === "adopt" && !isOwnChoice;
    // Changing the layout recreates every form, so wait until the user has left the page.
    if (shouldAdopt && !isFirstSync && !hasLeftPage) return;
    // Comes after the early return, so a postponed change still counts as new on the next page.
    // Once noted, it isn't adopted twice: after "aura" is sent, `me` may still say "sleek", and
    // the decision would be to go back.
    lastServerState.current = serverState;

    if (isOwnChoice) {
      // The server only accepts choices that are newer than its own, and its clock may be ahead of ours.
      const serverChangedAt = getServerLayout(me).changedAt ?? 0;
      // With a local time of 4000 and a server time of 5000, this sends 5001.
      pushLayout(record, Math.max(record.changedAt, serverChangedAt + 1), me);
    } else if (shouldPush) {
      // Needs no later time, because "push" already means that the server has no layout or an
      // older one.
      pushLayout(decision.record, decision.record.changedAt, me);
    } else if (shouldAdopt) {
      // Makes the answer to any request still in flight outdated, so it can't overwrite the
      // adopted layout.
      generation++;
      applyLayoutRecord(decision.record);
    }
  }, [me, record, decision, page, pushLayout]);

  return null;
}
