/*
 * Works out why a page may have no money figures and turns that into a suggested action or a
 * sentence. The hook gathers the data mode, the user and the integrations into one `MoneyContext`,
 * and the two plain functions choose from it.
 */
import { useQuery } from "@tanstack/react-query";
import { resolveDataMode, useDataMode } from "#core/api/data-mode.ts";
import { integrationsQuery } from "#core/api/queries.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";

/** Determines what the page suggests if money figures are missing. */
export interface MoneyContext {
  demo: boolean;
  /** Whether the Amazon account is connected. Null until the page knows. */
  connected: boolean | null;
  canSync: boolean;
}

export const AMAZON_DATA_HREF = "/integrations#amazon-data";
export const COSTS_HREF = "/inventory?tab=costs";

export function useMoneyContext(): MoneyContext {
  const me = useOptionalAuth()?.me;
  const demo = resolveDataMode(useDataMode(), me?.data_mode) === "demo";
  // Demo mode doesn't need the integrations, so it doesn't request them.
  const { data: integrations } = useQuery({ ...integrationsQuery, enabled: !demo });
  // Stays undefined until the list has loaded, which becomes null below. An empty list gives false
  // instead.
  const isConnected = integrations?.some(
    ({ key, status }) => key === "amazon_spapi" && status === "connected",
  );
  return {
    demo,
    connected: demo ? false : (isConnected ?? null),
    canSync: !demo && me != null && me.role !== "viewer",
  };
}

/**
 * The order matters: a missing connection is suggested even to users who can't sync. A null
 * `connected` skips that step, so nobody is told to connect an account before its state is known.
 */
export function moneyEmptyAction({ demo, connected, canSync }: MoneyContext) {
  if (demo) return null;
  if (connected === false) {
    return {
      label: "Connect your Amazon account",
      href: "/integrations",
      body: "Connect your Amazon seller account, or upload a settlement report, and profit appears here.",
    };
  }
  if (!canSync) return null;
  return {
    label: "Sync or upload Amazon data",
    href: AMAZON_DATA_HREF,
    body: "Amazon hasn't posted money for these days yet, or it isn't synced. Sync your account or upload a settlement report.",
  };
}

/**
 * Demo mode needs its own text, because the action is null there as well as for users who can't
 * sync.
 */
export function moneyEmptyText(context: MoneyContext): string {
  if (context.demo) {
    return "The Demo Workspace has no sample payouts for these days. Choose another period, or connect your own account in your workspace to see real profit.";
  }
  return (
    moneyEmptyAction(context)?.body ??
    "Amazon hasn't posted money for these days yet. Someone who can sync this workspace can update it."
  );
}
