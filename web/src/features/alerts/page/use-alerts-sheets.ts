/*
 * Keeps the drawer's target and the sheet's view in React state, seeded from the URL and updated
 * when its query string changes.
 */
import { useState } from "react";
import { useLocation } from "react-router";
import { useAppRouter } from "#core/page/router-hooks.ts";
import {
  parseSellerActivityView,
  type SellerActivityView,
  sellerActivityLink,
} from "#features/seller-tracking/links.ts";
import { type AlertsDrawerTarget, readAlertsTarget } from "./alerts-target.ts";

/**
 * The state of the drawer and the activity sheet. The URL can open them but never closes them. Closing one also cleans
 * up the URL.
 */
export function useAlertsSheets() {
  const { search } = useLocation();
  const router = useAppRouter();
  const query = new URLSearchParams(search);
  const urlState = { target: readAlertsTarget(query), view: parseSellerActivityView(query.get("activity")) };
  const [target, setTarget] = useState(urlState.target);
  const [view, setView] = useState(urlState.view);
  const [previousSearch, setPreviousSearch] = useState(search);
  // Setting state during render makes React render again before it shows the old content. Storing
  // the new search first ends the loop, since the next pass finds both equal.
  if (search !== previousSearch) {
    setPreviousSearch(search);
    if (urlState.target) setTarget(urlState.target);
    if (urlState.view) setView(urlState.view);
  }

  return {
    target,
    view,
    openDrawer: (next: AlertsDrawerTarget) => setTarget(next),
    closeDrawer() {
      // The URL is replaced, which adds no history entry. An open sheet survives this, because a
      // query without a view leaves the state alone.
      setTarget(null);
      if (["watchlist", "asin", "alert"].some((name) => query.has(name))) router.replace("/alerts");
    },
    showView(next: SellerActivityView | null) {
      setView(next);
      if (query.has("activity")) router.replace(next ? sellerActivityLink(next) : "/alerts");
    },
    editSellerActivity() {
      setView(null);
      setTarget({ kind: "seller", prefill: {} });
    },
  };
}
