import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { useWindowKeys } from "#ui/keyboard/page-keys.ts";
import { isCovered } from "#ui/overlay/overlays.ts";
import { headerHeight } from "#ui/page/header-height.ts";
import { leadFieldId } from "../inspector/lead-form-values.ts";
import { leadKey } from "../lead.ts";
import type { LeadList } from "./use-lead-list.ts";
import type { LeadViewState } from "./use-lead-view.ts";

const panel = () => document.querySelector<HTMLElement>("[data-split-panel]");
const openRow = () => document.querySelector<HTMLElement>("[data-slot=data-table] tr[aria-current]");

function focusField(id: string) {
  const field = document.getElementById(id);
  const isOpen = field && !field.matches(":disabled");
  (isOpen ? field : panel())?.focus({ preventScroll: true });
  field?.scrollIntoView({ block: "nearest" });
  if (field instanceof HTMLInputElement) field.select();
}

/**
 * Moves between leads with the keyboard. Alt with the up or down arrow goes to the same field of the previous or next
 * lead. This also works across pages, and after an edit has removed the open lead from the list.
 */
export function useLeadSteps(
  lead: PlaneLead | undefined,
  list: LeadList,
  view: LeadViewState,
  open: (lead: PlaneLead) => void,
) {
  const { items } = list;
  const { page, size } = view.paging;
  const key = lead && leadKey(lead);
  const at = items.findIndex((item) => leadKey(item) === key);
  const lastAt = useRef(0);
  useEffect(() => {
    if (at >= 0) lastAt.current = at;
  }, [at]);

  /** The id of the focused field. The same field gets the focus in the next lead. */
  const carried = useRef<string>(undefined);
  function stepTo(next: PlaneLead) {
    const focused = document.activeElement;
    carried.current = panel()?.contains(focused) ? focused?.id : undefined;
    open(next);
  }
  useEffect(() => {
    if (key && carried.current !== undefined) {
      openRow()?.scrollIntoView({ block: "nearest" });
      if (document.activeElement === document.body) focusField(carried.current);
    }
    carried.current = undefined;
  }, [key]);

  /** Which row to open when another page has loaded: its first (0) or its last (-1). */
  const [awaited, setAwaited] = useState<0 | -1 | null>(null);
  const arrive = useEffectEvent((place: number) => {
    const next = items.at(place);
    setAwaited(null);
    if (next && lead) stepTo(next);
  });
  useEffect(() => {
    if (awaited !== null && (list.isCurrent || list.error)) arrive(awaited);
  }, [awaited, list.isCurrent, list.error]);

  useWindowKeys((event) => {
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!by || !event.altKey || !panel()?.contains(document.activeElement) || isCovered(panel())) return;
    event.preventDefault();
    if (!list.isCurrent) return;
    const next = items[at >= 0 ? at + by : lastAt.current + Math.min(by, 0)];
    if (next) return stepTo(next);
    if (page + by < 0 || (page + by) * size >= list.total) return;
    view.setPage(page + by);
    setAwaited(by > 0 ? 0 : -1);
  });

  function enterForm() {
    // Scroll the page header away, so that the inspector gets the full height of the window.
    const room = (panel()?.parentElement?.getBoundingClientRect().top ?? 0) - headerHeight();
    if (room > 0) window.scrollBy({ top: room, behavior: "instant" });
    focusField(leadFieldId("acquisition_cost"));
  }
  /** The lead to edit. Its form gets the focus once it's open and the menu has closed. */
  const [entering, setEntering] = useState<string>();
  const enter = useEffectEvent(() => {
    setEntering(undefined);
    enterForm();
  });
  useEffect(() => {
    if (!entering || entering !== key) return;
    const timer = setTimeout(enter);
    return () => clearTimeout(timer);
  }, [entering, key]);

  const stepBy = (by: number) => {
    const next = at < 0 ? undefined : items[at + by];
    return next && (() => stepTo(next));
  };
  return {
    onPrev: stepBy(-1),
    onNext: stepBy(1),
    enterForm,
    openForm(chosen: PlaneLead) {
      open(chosen);
      setEntering(leadKey(chosen));
    },
    /** Moves the focus to the lead's row. Call this before the inspector closes. */
    returnToRow() {
      if (panel()?.contains(document.activeElement)) openRow()?.focus({ preventScroll: true });
    },
  };
}
