import { useState } from "react";
import { useLocation } from "react-router";
import { isMotionAllowed } from "#ui/hooks/use-motion.ts";
import { type ProductTabKey, productPanelId, resolveProductTab } from "./product-tabs.ts";

/** If a panel starts below this fraction of the window's height, it's scrolled into view. */
const MAX_TOP_FRACTION = 0.6;

export type ProductTabsState = ReturnType<typeof useProductTabs>;

/** The open tab and the open flag. The URL only sets their initial values. */
export function useProductTabs() {
  const { search, hash } = useLocation();
  const [tab, setTab] = useState(
    () => resolveProductTab(new URLSearchParams(search).get("tab"), hash) ?? "overview",
  );
  const [openFlag, setOpenFlag] = useState(hash === "#ip-risk" ? "ip" : null);

  /** Opens a tab, and scrolls to it if it's too far down. */
  function openProductTab(next: ProductTabKey, flagId?: string): void {
    setTab(next);
    if (flagId) setOpenFlag(flagId);
    requestAnimationFrame(() => {
      const panel = document.getElementById(productPanelId(next));
      const target = flagId ? panel?.querySelector(`[data-flag="${CSS.escape(flagId)}"]`) : panel;
      const top = target?.getBoundingClientRect().top ?? 0;
      if (top < 0 || top > innerHeight * MAX_TOP_FRACTION)
        target?.scrollIntoView({ block: "start", behavior: isMotionAllowed() ? "smooth" : "auto" });
    });
  }

  return { tab, openFlag, setOpenFlag, openProductTab };
}
