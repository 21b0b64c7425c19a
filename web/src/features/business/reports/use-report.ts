/*
 * Holds the state of building a report: the chosen type, the option form, the last result and the
 * progress of the request. A submit validates the values for the current type and sends them under
 * a new id, and the answer counts only while that id is the latest. Choosing another type raises
 * the id as well, so an answer still on its way is dropped.
 */
import { useRef, useState } from "react";
import { z } from "zod";
import { endpoints } from "#core/api/endpoints.ts";
import type { Report } from "#core/api/records/business.ts";
import { getFieldErrors } from "#ui/form/messages.ts";
import { useForm } from "#ui/form/use-form.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { type ReportOptions, type ReportPrefill, type ReportType, sameReport } from "../report-definition.ts";
import {
  type ReportFieldIssue,
  type ReportFormValues,
  reportFormDefaults,
  reportRequestParams,
  serverReportFieldIssue,
  validateReportForm,
} from "./report-form-values.ts";

interface ReportRequest {
  type: ReportType;
  params: ReportOptions;
  /** Identifies the request, because only the result of the latest one is used. */
  id: number;
}

/**
 * Keeps the type and options a report was built from, so that they can be compared with the
 * current form.
 */
export interface ReportSnapshot extends Omit<ReportRequest, "id"> {
  report: Report;
}

/** Accepts any values. They are validated on submit, because the rules depend on the report type. */
const anyValues = z.custom<ReportFormValues>();

export type ReportState = ReturnType<typeof useReport>;

export function useReport(prefill: ReportPrefill) {
  const [type, setType] = useState(prefill.type ?? "seller_performance");
  const [snapshot, setSnapshot] = useState<ReportSnapshot>();
  // Both values share one state and are replaced together, so a new request clears the old failure
  // and an ended one clears the building flag.
  const [{ isBuilding, failure }, setProgress] = useState<{ isBuilding?: true; failure?: unknown }>({});
  // A ref, because the callbacks of a running request must read the current number and not the one
  // from the render that started it.
  const latestRequestId = useRef(0);
  const isLatest = ({ id }: ReportRequest) => id === latestRequestId.current;

  const build = useWrite({
    send: ({ type, params }: ReportRequest) => endpoints.buildReport(type, params),
    errorMessage: (error, request) => isLatest(request) && getServiceMessage(error),
    onSuccess(report, request) {
      if (!isLatest(request)) return;
      setSnapshot({ ...request, report });
      setProgress({});
    },
    onError(error, request) {
      if (!isLatest(request)) return;
      // An error that belongs to a field is shown there, and only other errors are kept as the
      // failure.
      const issue = serverReportFieldIssue(getFieldErrors(error));
      if (issue) showIssue(issue);
      setProgress(issue ? {} : { failure: error });
    },
  });

  const form = useForm({
    unsavedName: false,
    schema: anyValues,
    defaults: reportFormDefaults(prefill),
    onSubmit(values) {
      if (isBuilding) return;
      const issue = validateReportForm(type, values);
      // Show the message after a delay, because the form clears its messages when this handler returns.
      if (issue) return void setTimeout(() => showIssue(issue));
      setProgress({ isBuilding: true });
      build.run({ type, params: reportRequestParams(type, values), id: ++latestRequestId.current });
    },
  });

  function showIssue({ field, message }: ReportFieldIssue): void {
    form.setError(field, { type: "service", message });
    form.fieldElements.focusFirst([field]);
  }

  // Drops the old result and progress, so the new type can be submitted at once. The entered
  // values stay, and only their errors are cleared.
  function chooseType(next: ReportType) {
    latestRequestId.current++;
    setType(next);
    setSnapshot(undefined);
    setProgress({});
    form.clearErrors();
  }

  // Until a new build succeeds, the old snapshot remains and is merely marked as stale. Without a
  // snapshot, nothing is stale.
  const values = form.watch();
  /** Whether the options have changed since the preview was created. */
  const isStale =
    snapshot !== undefined && !sameReport(snapshot, { type, params: reportRequestParams(type, values) });
  return { type, chooseType, form, values, snapshot, isBuilding, failure, isStale };
}
