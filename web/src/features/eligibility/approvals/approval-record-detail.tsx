/*
 * Shows one approval record in full: what it covers, its state, checklist progress, dates, notes
 * and documents, plus the actions on it. All of it is derived from the `record` prop on each
 * render, so a change reaches the screen when the parent passes a newer record. Stored values that
 * may be missing or unfamiliar go through the helpers of `approval-record.ts` before they are
 * shown. Deleting a record and ticking a step go out through write hooks, while editing is left to
 * the parent. Users who may not edit see the same content, with the checkboxes disabled and a
 * sentence in place of the buttons.
 */
import { ExternalLink, Pencil, Trash2 } from "lucide-react";
import { endpoints } from "#core/api/endpoints.ts";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Label } from "#ui/controls/label.tsx";
import { Figure } from "#ui/display/figure.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { Section } from "#ui/page/section.tsx";
import { Eyebrow, Fact, FactsList } from "#ui/page/surface.tsx";
import { ApprovalDocuments } from "./approval-documents.tsx";
import { ApprovalDateCell, ApprovalStateBadge } from "./approval-parts.tsx";
import {
  EXPIRY_WARNING_DAYS,
  getApprovalState,
  getChecklistProgress,
  getScopeLabel,
  normalizeChecklist,
  REMINDER_WARNING_DAYS,
} from "./approval-record.ts";
import { APPROVAL_QUERIES, useChecklistToggle } from "./use-approvals.ts";

interface ApprovalRecordDetailProps {
  record: ApprovalRecord;
  /**
   * Asks the parent to open the editor. Nothing in this component changes the record's fields
   * itself.
   */
  onEdit: () => void;
}

/**
 * The props are kept whole because `RecordActions` takes exactly the same ones.
 */
export function ApprovalRecordDetail(props: ApprovalRecordDetailProps) {
  const { record } = props;
  // These counts come from the same normalized steps that `Checklist` renders, so the figure and
  // the list agree. With 5 steps and 2 done it reads "2 of 5 steps"; a null or empty checklist
  // gives a total of 0, which shows "No steps" instead of "0 of 0".
  const { done, total } = getChecklistProgress(record);
  return (
    <>
      <div>
        <h3 className="wrap-anywhere font-semibold text-ink text-title">{record.scope_value}</h3>
        <p className="text-ink-3 text-label">
          {getScopeLabel(record.scope)} approval · updated <Age timestamp={record.updated_at} />
        </p>
      </div>
      <div className="flex flex-wrap gap-x-10 gap-y-3">
        <div>
          <Eyebrow>State</Eyebrow>
          <p className="mt-1 text-stat">
            <ApprovalStateBadge state={getApprovalState(record)} className="font-semibold text-title" />
          </p>
        </div>
        <div>
          <Eyebrow>Checklist</Eyebrow>
          <p className="mt-1 text-stat">
            {total > 0 ? (
              <Figure size="primary" value={done} suffix={` of ${total} steps`} />
            ) : (
              <span className="text-ink-3 text-title">No steps</span>
            )}
          </p>
        </div>
      </div>
      <RecordActions {...props} />
      <Section eyebrow="Dates">
        <FactsList>
          <Fact label="Expires">
            <ApprovalDateCell label="Expires" date={record.expires_on} warnWithin={EXPIRY_WARNING_DAYS} />
          </Fact>
          <Fact label="Reminder">
            <ApprovalDateCell label="Reminder" date={record.remind_on} warnWithin={REMINDER_WARNING_DAYS} />
          </Fact>
        </FactsList>
      </Section>
      <Section eyebrow="Checklist">
        <Checklist record={record} />
      </Section>
      {record.notes && (
        <Section eyebrow="Notes">
          <p className="wrap-anywhere whitespace-pre-wrap text-ink-2">{record.notes}</p>
        </Section>
      )}
      <Section eyebrow="Documents">
        <ApprovalDocuments record={record} />
      </Section>
    </>
  );
}

/**
 * The link to Seller Central depends on the record alone, so viewers get it too. Edit and Delete
 * depend on the user's role.
 */
function RecordActions({ record, onEdit }: ApprovalRecordDetailProps) {
  const { scope, scope_value, approval_link } = record;
  const canEdit = useCanEdit();
  // The deletion invalidates the approval queries, so the list is loaded again without the record.
  // The page then finds no record for the selected id and the detail view goes away, which is why
  // nothing here has to close it.
  const remove = useWrite({
    send: endpoints.deleteApproval,
    successMessage: "Approval record deleted",
    invalidates: APPROVAL_QUERIES,
  });
  // `onConfirm` returns the promise of `runAsync`, so the dialog can wait for the result. It stays
  // open if the deletion fails, and the user can try again from there.
  return (
    <div className="flex flex-wrap items-center gap-2">
      {approval_link && (
        <Button asChild variant="secondary" size="sm">
          <a href={approval_link} target="_blank" rel="noreferrer">
            Seller Central
            <ExternalLink aria-hidden="true" />
          </a>
        </Button>
      )}
      {canEdit ? (
        <>
          <Button size="sm" aria-label={`Edit approval for ${scope_value}`} onClick={onEdit}>
            <Pencil aria-hidden="true" />
            Edit
          </Button>
          <ConfirmDialog
            trigger={
              <Button variant="ghost" size="sm" aria-label={`Delete approval for ${scope_value}`}>
                <Trash2 aria-hidden="true" />
                Delete
              </Button>
            }
            title={
              <span className="wrap-anywhere">
                Delete the {getScopeLabel(scope).toLowerCase()} approval for “{scope_value}”?
              </span>
            }
            description="This removes the record, its checklist and every uploaded document. Nothing changes in Seller Central."
            confirmLabel="Delete record"
            onConfirm={() => remove.runAsync(record.id)}
          />
        </>
      ) : (
        <p className="text-ink-3 text-label">
          Viewers can read this record; an analyst, admin or owner can change it.
        </p>
      )}
    </div>
  );
}

/**
 * Steps have no id, so a click reports a step's index. That is why the rendered order has to match
 * the stored order: filtering or sorting `steps` here would toggle the wrong one.
 */
function Checklist({ record }: { record: ApprovalRecord }) {
  const canEdit = useCanEdit();
  // `pending` disables every checkbox while a change is being saved, so a second click can't start
  // another save on top of the first.
  const { toggleStep, pending } = useChecklistToggle(record);
  const steps = normalizeChecklist(record.checklist);
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // when a record gains its first step or loses its last one.
  if (steps.length === 0) return <p className="text-ink-3">No steps. Edit the record to add some.</p>;
  return (
    <ul className="grid gap-2.5">
      {steps.map(({ label, done }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a step is known by its place alone
        <li key={index}>
          <Label className="items-start gap-2.5 font-normal text-copy text-ink">
            <Checkbox
              checked={done}
              disabled={!canEdit || pending}
              onCheckedChange={() => toggleStep(index)}
              className="mt-px"
            />
            <span className={done ? "wrap-anywhere text-ink-3 line-through" : "wrap-anywhere"}>{label}</span>
          </Label>
        </li>
      ))}
    </ul>
  );
}
