/*
 * Shows one lead beside the list: its facts, a form that saves by itself, and a bar at the foot
 * for deleting, save state and closing. The form, the status text, the delete dialog and the
 * closing logic share one autosave editor, so they agree on which edits are pending. When the lead
 * is reported as deleted, the panel closes on its own unless that editor still holds edits. People
 * who can't edit get the form as read-only and a fixed status text.
 */
import { Trash2 } from "lucide-react";
import { type ReactNode, useContext, useEffect, useEffectEvent } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { discardUnsavedWork } from "#core/session/leaving.ts";
import { PriceRibbon } from "#features/profit/price-ribbon.tsx";
import { KEY_CAP_STYLE } from "#frame/keyboard/key-combo.tsx";
import { toNumberOrNull } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { ClosingPartContext } from "#ui/hooks/use-leave-guard.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { SectionHeader } from "#ui/page/section.tsx";
import { panelFootRef } from "#ui/page/window-foot.ts";
import type { AutosaveStatus } from "./autosave.ts";
import { LeadNumbers, LeadStatusDetails, LeadWarningsList } from "./lead-facts.tsx";
import { LeadForm } from "./lead-form.tsx";
import { LeadHero } from "./lead-hero.tsx";
import { useLeadAutosave } from "./use-lead-autosave.ts";

/**
 * Being keyed by the full status type, this fails to compile if a status is added without its text
 * and color.
 */
const STATUS: Record<AutosaveStatus, { text: string; color: string }> = {
  idle: { text: "Changes save automatically", color: "text-ink-3" },
  saving: { text: "Saving…", color: "text-ink-3" },
  saved: { text: "All changes saved", color: "text-ink-2" },
  invalid: { text: "Fix the highlighted field to save it", color: "text-warning" },
  error: { text: "Not saved. Edit again to retry", color: "text-negative" },
};

/**
 * Replaces the autosave status for viewers, for whom "Changes save automatically" would be
 * misleading.
 */
const READ_ONLY_STATUS = {
  text: "Viewers can read leads; an analyst, admin or owner can change them.",
  color: "text-ink-2",
};

interface LeadInspectorProps {
  lead: PlaneLead;
  /**
   * Turning true closes the panel only if there are no edits at that moment; otherwise it stays
   * open.
   */
  isDeleted: boolean;
  onClose: () => void;
}

/** The details of a lead, next to the list. Render it with a separate `key` for each lead. */
export function LeadInspector({ lead, isDeleted, onClose }: LeadInspectorProps) {
  // Identifies this panel among the parts that may hold unsaved work, so closing a deleted lead
  // discards this part's work and leaves that of the others.
  const inspectorPart = useContext(ClosingPartContext);
  function closeDeletedLead() {
    // `onClose` would ask about a typed tag, but there is no lead left to add it to.
    discardUnsavedWork((part) => part === inspectorPart);
    onClose();
  }
  // The hook gets the closing function that skips the question about unsaved work, not the plain
  // `onClose` that the Close button uses.
  const editor = useLeadAutosave(lead, closeDeletedLead);
  // As an effect event, this sees the latest editor and `onClose` without being a dependency. The
  // effect below therefore runs when `isDeleted` changes, not whenever the editor does: if edits
  // keep the panel open, clearing them later doesn't trigger this check again.
  const closeUnlessEdited = useEffectEvent(() => {
    if (!editor.hasEdits()) closeDeletedLead();
  });
  useEffect(() => {
    if (isDeleted) closeUnlessEdited();
  }, [isDeleted]);
  const canEdit = useCanEdit();
  const status = canEdit ? STATUS[editor.status] : READ_ONLY_STATUS;
  return (
    <>
      <LeadHero lead={lead} />
      <InspectorSection title="Numbers">
        <LeadNumbers lead={lead} />
      </InspectorSection>
      <PriceBreakdown lead={lead} />
      <InspectorSection title="Status">
        <LeadStatusDetails lead={lead} />
      </InspectorSection>
      <InspectorSection title="Warnings">
        <LeadWarningsList flags={lead.risk_flags} />
      </InspectorSection>
      <InspectorSection
        title="Edit lead"
        actions={
          <span className="text-ink-3 text-label">
            <kbd className={KEY_CAP_STYLE}>Alt ↓</kbd> next lead
          </span>
        }
      >
        <LeadForm lead={lead} editor={editor} readOnly={!canEdit} />
      </InspectorSection>
      <div
        ref={panelFootRef}
        className="sticky bottom-0 -m-panel mt-0 flex items-center gap-3 border-rule border-t bg-panel px-panel py-2"
      >
        <ConfirmDialog
          trigger={
            <Button type="button" variant="danger" size="sm">
              <Trash2 aria-hidden="true" />
              Delete
            </Button>
          }
          title="Delete this lead?"
          description="The lead and its analysis snapshot will be permanently removed."
          confirmLabel="Delete lead"
          onConfirm={editor.deleteLead}
        />
        <p aria-live="polite" className={`min-w-0 flex-1 text-right text-label ${status.color}`}>
          {status.text}
        </p>
        <Button type="button" size="sm" onClick={onClose}>
          Close
        </Button>
      </div>
    </>
  );
}

const InspectorSection = ({
  title,
  actions,
  children,
}: {
  title: string;
  actions?: ReactNode;
  children: ReactNode;
}) => (
  <div className="grid grid-cols-1 gap-1.5 border-rule border-t pt-3">
    <SectionHeader size="sm" title={title} actions={actions} />
    {children}
  </div>
);

/**
 * The first layout shows nothing. The second needs both profit and sale price as numbers, and
 * compares with null so that a profit of 0 still gets its bar. The cost isn't checked here and is
 * passed on as it stands.
 */
const PriceBreakdown = byLayout(
  (_: { lead: PlaneLead }): ReactNode => null,
  ({ lead }) =>
    toNumberOrNull(lead.profit) !== null &&
    toNumberOrNull(lead.sale_price) !== null && (
      <InspectorSection title="Where the sale price goes">
        <PriceRibbon price={lead.sale_price} cost={lead.acquisition_cost} profit={lead.profit} />
        <p className="text-ink-3 text-label">
          The unfilled part of the bar is Amazon's fees and other costs.
        </p>
      </InspectorSection>
    ),
);
