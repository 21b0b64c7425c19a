import { randomUUID } from "node:crypto";
import { z } from "zod";
import type {
  ApprovalDocument,
  ApprovalInput,
  ApprovalWorkflowResult,
} from "#core/api/records/eligibility.ts";
import { notify } from "#service/areas/notifications/notify.ts";
import { HOUR, iso } from "#service/kernel/clock.ts";
import { routine } from "#service/kernel/due.ts";
import { asin, typedDate } from "#service/kernel/fields.ts";
import { file } from "#service/kernel/files.ts";
import { found, parse, refuse, refuseField } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { calendarOf, dayText, parseDay } from "#service/shop/days.ts";
import { formatDate } from "#shared/format.ts";
import { FILE_DROP_MAX_BYTES } from "#ui/limits.ts";
import { type Approval, seedApprovals } from "./approval-seed.ts";
import { checklistOf, INVOICE_STEPS, RECOMMENDED_STEPS } from "./checklists.ts";
import { measure, samplePdf, typeOfFile, uploadedBytes } from "./documents.ts";

/** Newest first. */
export const approvals = stateOf("eligibility.approvals", seedApprovals);

const approvalOf = (workspace: Workspace, id: string) =>
  found(
    approvals(workspace).find((it) => it.id === id),
    "This approval record no longer exists.",
  );

const link = z
  .string()
  .regex(/^https:\/\/\S+$/i, "Enter a full https:// link")
  .nullable();
const day = typedDate.nullable();

const changes = z
  .strictObject({
    state: z.enum(["not_started", "gathering_documents", "submitted", "approved", "denied", "expired"]),
    approval_link: link,
    expires_on: day,
    remind_on: day,
    notes: z.string().max(5000).nullable(),
    checklist: z.array(z.object({ label: z.string().trim().min(1), done: z.boolean() })).nullable(),
  })
  .partial();

const newApproval = changes.extend({
  scope: z.enum(["asin", "brand", "category"]),
  scope_value: z.string().trim().min(1).max(200),
});

const workflow = z.object({ asin, approval_url: link.default(null), reason: z.string().max(2000).nullish() });

const documentFields = z.object({
  kind: z.enum(["invoice", "loa", "other"]),
  supplier_name: z.string().trim().max(200).nullable().default(null),
  document_date: day.default(null),
  expires_on: day.default(null),
});

function checkDates({ expires_on, remind_on }: Approval): void {
  if (expires_on && remind_on && remind_on > expires_on)
    refuseField("body", "remind_on", "Set the reminder before the expiry date");
}

/** Whether a reminder is due: on the chosen day, and a week before the approval expires. */
const remindsOn = ({ remind_on, expires_on }: Approval, day: string) =>
  remind_on === day || (expires_on && dayText(parseDay(expires_on) - 7)) === day;

const EVERY = 6 * HOUR;

routine("eligibility.remind", { every: EVERY, most: 1600 }, (workspace, at) => {
  const { dayAt } = calendarOf(workspace);
  // The routine runs every six hours, but reminders are only sent once a day.
  if (dayAt(at - EVERY) === dayAt(at)) return;
  const today = dayText(dayAt(at));
  for (const approval of approvals(workspace)) {
    const { id, scope_value, expires_on } = approval;
    if (!remindsOn(approval, today)) continue;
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

function add({ workspace, now, note }: Context, { checklist, ...fields }: ApprovalInput): Approval {
  const approval: Approval = {
    id: randomUUID(),
    state: "not_started",
    approval_link: null,
    expires_on: null,
    remind_on: null,
    notes: null,
    ...fields,
    checklist: checklist ?? checklistOf(RECOMMENDED_STEPS),
    documents: [],
    updated_at: iso(now),
  };
  checkDates(approval);
  approvals(workspace).unshift(approval);
  note({ target: approval.scope_value });
  return approval;
}

/** Maps each ASIN to its newest approval record. Records for brands and categories aren't included. */
export const productApprovals = (workspace: Workspace) =>
  new Map(
    approvals(workspace)
      .filter(({ scope }) => scope === "asin")
      .map((approval) => [approval.scope_value, approval] as const)
      .reverse(),
  );

/** Whether one of the subjects has been approved. Ignores case, because users type brand names themselves. */
export function isApproved(workspace: Workspace, subjects: string[]): boolean {
  const names = subjects.map((it) => it.toLowerCase());
  return approvals(workspace).some(
    ({ state, scope_value }) => state === "approved" && names.includes(scope_value.toLowerCase()),
  );
}

const right = "ungating.approvals";

export const approvalRoutes = [
  get("/approvals", "ungating.see", ({ workspace }) => approvals(workspace)),
  post("/approvals", { right, audit: "approval.create" }, (context) => {
    const fields = context.body(newApproval);
    if (fields.scope === "asin")
      fields.scope_value = parse(z.object({ scope_value: asin }), fields, "body").scope_value;
    return created(add(context, fields));
  }),
  patch("/approvals/:id", { right, audit: "approval.update" }, ({ workspace, params, body, now, note }) => {
    const approval = approvalOf(workspace, params.id);
    const changed = body(changes);
    checkDates({ ...approval, ...changed });
    note({ target: approval.scope_value });
    return Object.assign(approval, changed, { updated_at: iso(now) });
  }),
  del("/approvals/:id", { right, audit: "approval.delete" }, ({ workspace, params, note }) => {
    const approval = approvalOf(workspace, params.id);
    approvals(workspace).splice(approvals(workspace).indexOf(approval), 1);
    for (const { id } of approval.documents) uploadedBytes(workspace).delete(id);
    note({ target: approval.scope_value });
  }),

  post("/approvals/:id/documents", { right, audit: "approval.upload" }, async (context) => {
    const { workspace, params, form, now } = context;
    const fields = parse(documentFields, Object.fromEntries(form), "body");
    const sent = context.upload();
    if (!typeOfFile(sent.name)) refuse(422, "Only PDF, PNG and JPEG files can be uploaded.");
    if (sent.size === 0) refuse(422, "This file is empty.");
    if (sent.size > FILE_DROP_MAX_BYTES) refuse(413, "A document can be up to 10 MB.");
    const bytes = await sent.bytes();
    const approval = approvalOf(workspace, params.id);
    const document: ApprovalDocument = {
      id: randomUUID(),
      original_filename: sent.name,
      ...fields,
      ...measure(bytes),
    };
    uploadedBytes(workspace).set(document.id, bytes);
    approval.documents.push(document);
    approval.updated_at = iso(now);
    context.note({ target: approval.scope_value });
    return created(document);
  }),
  get("/approvals/:id/documents/:document", "ungating.see", ({ workspace, params }) => {
    const { documents } = approvalOf(workspace, params.id);
    const { id, original_filename: name } = found(documents.find((it) => it.id === params.document));
    return file(name, uploadedBytes(workspace).get(id) ?? samplePdf(name), found(typeOfFile(name)));
  }),

  post(
    "/ungating/approval-workflow",
    { right, audit: "approval.track" },
    (context): ApprovalWorkflowResult => {
      const { asin, approval_url, reason } = context.body(workflow);
      context.note({ target: asin });
      const existing = productApprovals(context.workspace).get(asin);
      const { id } =
        existing ??
        add(context, {
          scope: "asin",
          scope_value: asin,
          approval_link: approval_url,
          notes: reason ? `Amazon's reason: ${reason}` : null,
          checklist: checklistOf(INVOICE_STEPS),
        });
      return { created: !existing, record_id: id };
    },
  ),
];
