/*
 * Stores a workspace's approval records, offers the routes to list, create, change and delete them
 * and to attach documents, and sends reminders before they expire. The records are changed in
 * place in the workspace's state. New ones, whether typed in or started from a product, go through
 * `addApproval`, which puts them at the front of the list. The bytes of uploaded files are kept in
 * a separate map under the document's ID, so uploading and deleting have to update both places.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { FILE_DROP_MAX_BYTES } from "#core/api/limits.ts";
import type {
  ApprovalDocument,
  ApprovalInput,
  ApprovalWorkflowResult,
} from "#core/api/records/eligibility.ts";
import { notify } from "#service/areas/notifications/notify.ts";
import { HOUR, toIsoString } from "#service/kernel/clock.ts";
import { defineRoutine } from "#service/kernel/due.ts";
import { asin, typedDate } from "#service/kernel/fields.ts";
import { createFileResponse } from "#service/kernel/files.ts";
import { parseOrReject, rejectField, rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { formatDay, getCalendar, parseDay } from "#service/shop/days.ts";
import { formatDate } from "#shared/format.ts";
import { type Approval, createSampleApprovals } from "./approval-seed.ts";
import { createChecklist, INVOICE_STEPS, RECOMMENDED_STEPS } from "./checklists.ts";
import { createSamplePdf, getContentType, getFileDetails, getUploadedBytes } from "./documents.ts";

/** Newest first. */
export const getApprovals = defineState("eligibility.approvals", createSampleApprovals);

/**
 * Callers change the result directly, so it has to be the stored record and not a copy.
 */
const requireApproval = (workspace: Workspace, id: string) =>
  requireFound(
    getApprovals(workspace).find((it) => it.id === id),
    "This approval record no longer exists.",
  );

const nullableLink = z
  .string()
  .regex(/^https:\/\/\S+$/i, "Enter a full https:// link")
  .nullable();
const nullableDate = typedDate.nullable();

/**
 * All fields are optional and unknown ones are rejected. In an update, a missing field keeps its
 * value, while null clears a field that allows it.
 */
const approvalFields = z
  .strictObject({
    state: z.enum(["not_started", "gathering_documents", "submitted", "approved", "denied", "expired"]),
    approval_link: nullableLink,
    expires_on: nullableDate,
    remind_on: nullableDate,
    notes: z.string().max(5000).nullable(),
    checklist: z.array(z.object({ label: z.string().trim().min(1), done: z.boolean() })).nullable(),
  })
  .partial();

/**
 * Scope and subject are only accepted here. An update that contains them is rejected as having
 * unknown fields, so a record keeps its subject.
 */
const newApprovalFields = approvalFields.extend({
  scope: z.enum(["asin", "brand", "category"]),
  scope_value: z.string().trim().min(1).max(200),
});

const workflowFields = z.object({
  asin,
  approval_url: nullableLink.default(null),
  reason: z.string().max(2000).nullish(),
});

/**
 * Unlike the record fields, this object isn't strict: other entries of the form are dropped
 * instead of rejected. Missing details become null.
 */
const documentFields = z.object({
  kind: z.enum(["invoice", "loa", "other"]),
  supplier_name: z.string().trim().max(200).nullable().default(null),
  document_date: nullableDate.default(null),
  expires_on: nullableDate.default(null),
});

function requireValidDates({ expires_on, remind_on }: Approval): void {
  // The dates are compared as text, which relies on a year-first format with leading zeros. A
  // reminder on the expiry date itself is accepted, and nothing is checked unless both dates are
  // set.
  if (expires_on && remind_on && remind_on > expires_on)
    rejectField("body", "remind_on", "Set the reminder before the expiry date");
}

/** Whether a reminder is due: on the chosen day, and a week before the approval expires. */
const isReminderDay = ({ remind_on, expires_on }: Approval, day: string) =>
  remind_on === day || (expires_on && formatDay(parseDay(expires_on) - 7)) === day;

/**
 * Also used to find the time of the previous run, so the schedule and the once-a-day check must
 * share this value.
 */
const REMINDER_INTERVAL = 6 * HOUR;

// Only the first run of a calendar day gets past the date check. At 02:00 the previous run was at
// 20:00 the day before, so reminders are sent; at 08:00 it was on the same day, so the run ends.
// At this interval, 1600 runs cover 400 days.
defineRoutine("eligibility.remind", { every: REMINDER_INTERVAL, maxMissedRuns: 1600 }, (workspace, at) => {
  const { getDayAt } = getCalendar(workspace);
  // The routine runs every six hours, but reminders are only sent once a day.
  if (getDayAt(at - REMINDER_INTERVAL) === getDayAt(at)) return;
  const today = formatDay(getDayAt(at));
  for (const approval of getApprovals(workspace)) {
    const { id, scope_value, expires_on } = approval;
    // Both reasons for a reminder lead to one notification. If `remind_on` is exactly seven days
    // before the expiry, as in the sample records, the user gets one message and not two.
    if (!isReminderDay(approval, today)) continue;
    notify(workspace, {
      plane: "amazon",
      category: "restrictions",
      severity: "warning",
      title: `Reminder: approval for ${scope_value}`,
      body: expires_on ? `It expires on ${formatDate(expires_on)}.` : null,
      link: `/ungating?record=${id}`,
    });
  }
});

function addApproval(
  { workspace, now, addAuditDetails }: Context,
  { checklist, ...fields }: ApprovalInput,
): Approval {
  // The given fields replace the defaults above them. The checklist comes after them, so that null
  // also falls back to the recommended steps, and a new record always starts without documents.
  const approval: Approval = {
    id: randomUUID(),
    state: "not_started",
    approval_link: null,
    expires_on: null,
    remind_on: null,
    notes: null,
    ...fields,
    checklist: checklist ?? createChecklist(RECOMMENDED_STEPS),
    documents: [],
    updated_at: toIsoString(now),
  };
  // Must run before the record is added, so that rejected dates leave the list unchanged.
  requireValidDates(approval);
  // Adding at the front keeps the list newest first, which `getProductApprovals` relies on to find
  // the newest record.
  getApprovals(workspace).unshift(approval);
  addAuditDetails({ target: approval.scope_value });
  return approval;
}

/** Maps each ASIN to its newest approval record. Records for brands and categories aren't included. */
export const getProductApprovals = (workspace: Workspace) =>
  new Map(
    getApprovals(workspace)
      .filter(({ scope }) => scope === "asin")
      .map((approval) => [approval.scope_value, approval] as const)
      // Oldest first, so that newer records replace older ones.
      .reverse(),
  );

/** Whether one of the subjects has been approved. Ignores case, because users type brand names themselves. */
export function isApproved(workspace: Workspace, subjects: string[]): boolean {
  const names = subjects.map((it) => it.toLowerCase());
  // The scope isn't compared, so callers can pass ASINs, brands and categories in one list.
  return getApprovals(workspace).some(
    ({ state, scope_value }) => state === "approved" && names.includes(scope_value.toLowerCase()),
  );
}

const permission = "ungating.approvals";

export const approvalRoutes = [
  get("/approvals", "ungating.see", ({ workspace }) => getApprovals(workspace)),
  post("/approvals", { permission, audit: "approval.create" }, (context) => {
    const fields = context.parseBody(newApprovalFields);
    // The general schema accepts any text of up to 200 characters, so an ASIN is parsed again with
    // its own rule. The parsed value is what gets stored, and the workflow route looks it up in
    // that form.
    if (fields.scope === "asin")
      fields.scope_value = parseOrReject(z.object({ scope_value: asin }), fields, "body").scope_value;
    return respondCreated(addApproval(context, fields));
  }),
  patch(
    "/approvals/:id",
    { permission, audit: "approval.update" },
    ({ workspace, params, parseBody, now, addAuditDetails }) => {
      const approval = requireApproval(workspace, params.id);
      const changedFields = parseBody(approvalFields);
      // Checks the record as it would be after the change. A request that only moves the reminder
      // is thus compared with the stored expiry date.
      requireValidDates({ ...approval, ...changedFields });
      addAuditDetails({ target: approval.scope_value });
      return Object.assign(approval, changedFields, { updated_at: toIsoString(now) });
    },
  ),
  del(
    "/approvals/:id",
    { permission, audit: "approval.delete" },
    ({ workspace, params, addAuditDetails }) => {
      const approval = requireApproval(workspace, params.id);
      getApprovals(workspace).splice(getApprovals(workspace).indexOf(approval), 1);
      // Without this, the files would stay in the map after their record is gone. Sample documents
      // have no entry there, and deleting a missing key does nothing.
      for (const { id } of approval.documents) getUploadedBytes(workspace).delete(id);
      addAuditDetails({ target: approval.scope_value });
    },
  ),

  post("/approvals/:id/documents", { permission, audit: "approval.upload" }, async (context) => {
    const { workspace, params, form, now } = context;
    const fields = parseOrReject(documentFields, Object.fromEntries(form), "body");
    const uploadedFile = context.getUpload();
    // The type goes by the extension in the file name. The download route derives its content type
    // from the same name, so it finds one for each name accepted here.
    if (!getContentType(uploadedFile.name))
      rejectRequest(422, "Only PDF, PNG and JPEG files can be uploaded.");
    if (uploadedFile.size === 0) rejectRequest(422, "This file is empty.");
    // Checked before the bytes are read, so a file that is too large isn't loaded into memory by
    // this handler.
    if (uploadedFile.size > FILE_DROP_MAX_BYTES) rejectRequest(413, "A document can be up to 10 MB.");
    const bytes = await uploadedFile.bytes();
    // Looked up after the wait for the bytes, because the record could have been deleted in the
    // meantime. No further wait follows, so the map and the record are updated together.
    const approval = requireApproval(workspace, params.id);
    const document: ApprovalDocument = {
      id: randomUUID(),
      original_filename: uploadedFile.name,
      ...fields,
      ...getFileDetails(bytes),
    };
    getUploadedBytes(workspace).set(document.id, bytes);
    approval.documents.push(document);
    approval.updated_at = toIsoString(now);
    context.addAuditDetails({ target: approval.scope_value });
    return respondCreated(document);
  }),
  get("/approvals/:id/documents/:document", "ungating.see", ({ workspace, params }) => {
    const { documents } = requireApproval(workspace, params.id);
    const { id, original_filename: name } = requireFound(documents.find((it) => it.id === params.document));
    // Sample documents have no stored bytes, so their PDF is created again from the name.
    return createFileResponse(
      name,
      getUploadedBytes(workspace).get(id) ?? createSamplePdf(name),
      requireFound(getContentType(name)),
    );
  }),

  post(
    "/ungating/approval-workflow",
    { permission, audit: "approval.track" },
    (context): ApprovalWorkflowResult => {
      const { asin, approval_url, reason } = context.parseBody(workflowFields);
      context.addAuditDetails({ target: asin });
      // Repeating the request for an ASIN returns its newest record unchanged. The new link and
      // reason are then ignored, and `created` is false.
      const existing = getProductApprovals(context.workspace).get(asin);
      const { id } =
        existing ??
        addApproval(context, {
          scope: "asin",
          scope_value: asin,
          approval_link: approval_url,
          notes: reason ? `Amazon's reason: ${reason}` : null,
          checklist: createChecklist(INVOICE_STEPS),
        });
      return { created: !existing, record_id: id };
    },
  ),
];
