import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { useWindowKeys } from "#ui/keyboard/page-keys.ts";
import { isCovered } from "#ui/overlay/overlays.ts";
import { getHeaderHeight } from "#ui/page/header-height.ts";
import { getLeadFieldId } from "../inspector/lead-form-values.ts";
import { getLeadKey } from "../lead.ts";
import type { LeadList } from "./use-lead-list.ts";
import type { LeadViewState } from "./use-lead-view.ts";

const getPanel = () => document.querySelector<HTMLElement>("[data-split-panel]");
const getOpenRow = () => document.querySelector<HTMLElement>("[data-slot=data-table] tr[aria-current]");
const isRowFocused = () => document.activeElement?.matches("[data-slot=data-table] tr[data-row-index]");

function focusField(id: string) {
  const field = document.getElementById(id);
  const isEnabled = field && !field.matches(":disabled");
  (isEnabled ? field : getPanel())?.focus({ preventScroll: true });
  field?.scrollIntoView({ block: "nearest" });
  if (field instanceof HTMLInputElement) field.select();
  if (field instanceof HTMLTextAreaElement) field.setSelectionRange(field.value.length, field.value.length);
}

/**
 * Moves between leads with the keyboard. Alt with the up or down arrow goes to the same field of the previous or next
 * lead. This also works across pages, and after an edit has removed the open lead from the list.
 */
export function useLeadNavigation(
  lead: PlaneLead | undefined,
  list: LeadList,
  view: LeadViewState,
  openLead: (lead: PlaneLead) => void,
) {
  const { items } = list;
  const { page, size } = view.paging;
  const key = lead && getLeadKey(lead);
  const index = items.findIndex((item) => getLeadKey(item) === key);
  const lastIndex = useRef(0);
  useEffect(() => {
    if (index >= 0) lastIndex.current = index;
  }, [index]);

  /** The id of the focused field or row. The same field or the next row gets the focus once the next lead is open. */
  const focusedId = useRef<string>(undefined);
  function stepTo(next: PlaneLead) {
    const activeElement = document.activeElement;
    const hasFocus = getPanel()?.contains(activeElement) || isRowFocused();
    focusedId.current = hasFocus ? activeElement?.id : undefined;
    openLead(next);
  }
  useEffect(() => {
    if (key && focusedId.current !== undefined) {
      getOpenRow()?.scrollIntoView({ block: "nearest" });
      if (isRowFocused()) getOpenRow()?.focus({ preventScroll: true });
      else if (document.activeElement === document.body) focusField(focusedId.current);
    }
    focusedId.current = undefined;
  }, [key]);

  /** Which row to open when another page has loaded: its first (0) or its last (-1). */
  const [awaitedRow, setAwaitedRow] = useState<0 | -1 | null>(null);
  const openAwaitedRow = useEffectEvent((position: number) => {
    const next = items.at(position);
    setAwaitedRow(null);
    if (next && lead) stepTo(next);
  });
  useEffect(() => {
    if (awaitedRow !== null && (list.isCurrent || list.error)) openAwaitedRow(awaitedRow);
  }, [awaitedRow, list.isCurrent, list.error]);

  function findAdjacentLead(offset: number): PlaneLead | undefined {
    if (index >= 0) return items[index + offset];
    // The open lead is no longer in the list, so the next lead has moved up to its index.
    return items[offset > 0 ? lastIndex.current : lastIndex.current - 1];
  }

  useWindowKeys((event) => {
    const offset = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!offset || !event.altKey) return;
    const panel = getPanel();
    const isActive = panel?.contains(document.activeElement) || isRowFocused();
    if (!panel || !isActive || isCovered(panel)) return;
    event.preventDefault();
    if (!list.isCurrent) return;
    const next = findAdjacentLead(offset);
    if (next) return stepTo(next);
    const nextPage = page + offset;
    const hasPage = nextPage >= 0 && nextPage * size < list.total;
    if (!hasPage) return;
    view.setPage(nextPage);
    setAwaitedRow(offset > 0 ? 0 : -1);
  });

  function enterForm() {
    // Scroll the page header away, so that the inspector gets the full height of the window.
    const distance = (getPanel()?.parentElement?.getBoundingClientRect().top ?? 0) - getHeaderHeight();
    if (distance > 0) window.scrollBy({ top: distance, behavior: "instant" });
    focusField(getLeadFieldId("acquisition_cost"));
  }
  /** The lead to edit. Its form gets the focus once it's open and the menu has closed. */
  const [leadToEdit, setLeadToEdit] = useState<string>();
  const startEditing = useEffectEvent(() => {
    setLeadToEdit(undefined);
    enterForm();
  });
  useEffect(() => {
    if (!leadToEdit || leadToEdit !== key) return;
    const timer = setTimeout(startEditing);
    return () => clearTimeout(timer);
  }, [leadToEdit, key]);

  const createStepHandler = (offset: number) => {
    const next = index < 0 ? undefined : items[index + offset];
    return next && (() => stepTo(next));
  };
  return {
    onPrev: createStepHandler(-1),
    onNext: createStepHandler(1),
    enterForm,
    openForm(newLead: PlaneLead) {
      openLead(newLead);
      setLeadToEdit(getLeadKey(newLead));
    },
    /** Moves the focus to the lead's row. Call this before the inspector closes. */
    returnToRow() {
      if (getPanel()?.contains(document.activeElement)) getOpenRow()?.focus({ preventScroll: true });
    },
  };
}
