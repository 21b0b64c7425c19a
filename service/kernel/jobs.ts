import { randomUUID } from "node:crypto";
import { assertRequirements, NO_AMAZON, type Requirement } from "./access.ts";
import { DAY } from "./clock.ts";
import { defineTask } from "./due.ts";
import { HttpError, rejectRequest, requireFound } from "./refusal.ts";
import { get } from "./route.ts";
import { defineState } from "./state.ts";
import { defineSwitch } from "./switches.ts";
import type { User, Workspace } from "./workspace.ts";

interface Job {
  job_id: string;
  status: "running" | "succeeded" | "failed";
  result?: unknown;
  result_status?: number;
  error?: string;
}

/** Who started a job. While the job's work runs, `now` is the time when the job ends. */
interface JobContext {
  workspace: Workspace;
  user: User;
  now: number;
  /** Requirements that the workspace must still meet when the job ends. */
  requirements?: readonly Requirement[];
}

interface ScheduledJob<Input> {
  id: string;
  userId: string;
  input: Input;
  needs?: Requirement[];
}

const getJobs = defineState("kernel.jobs", (_: Workspace) => new Map<string, Job & { key: string | null }>());
/** "always" runs work as a job even if it's usually done immediately. "failing" does that too, and every job fails. */
const getJobMode = defineSwitch("jobs", ["usual", "always", "failing"]);

const scheduleDeletion = defineTask("kernel.forget-job", (workspace, id: string) =>
  getJobs(workspace).delete(id),
);

/**
 * Defines slow work: `const sync = defineJob("business.sync", 3 * SECOND, ({ workspace }, input: Input) => result)`. A
 * handler returns `sync(member, input)`, a 202 with the URL of the result. The work runs after `delayMs` milliseconds.
 * The job fails if the work rejects the request, or if the workspace no longer meets the route's requirements. If a job
 * with the same `key` is running, starting another returns that one.
 */
export function defineJob<Input = void>(
  name: string,
  delayMs: number,
  work: (context: JobContext, input: Input) => unknown,
) {
  const scheduleFinish = defineTask(name, (workspace, scheduled: ScheduledJob<Input>, finishedAt, now) => {
    const outcome = runWork(() => {
      if (getJobMode(workspace) === "failing")
        rejectRequest(424, {
          ...NO_AMAZON,
          reason: "This stopped because the connection to Amazon was lost.",
        });
      assertRequirements(workspace, ...(scheduled.needs ?? []));
      const user =
        workspace.users.get(scheduled.userId) ??
        rejectRequest(403, "The person who started this has left the workspace.");
      return work({ workspace, user, now: finishedAt }, scheduled.input);
    });
    Object.assign(getJobs(workspace).get(scheduled.id)!, outcome, { key: null });
    scheduleDeletion(workspace, now + DAY, scheduled.id);
  });

  const start = (
    { workspace, user, now, requirements = [] }: JobContext,
    input: Input,
    { key }: { key?: string } = {},
  ): Response => {
    const jobKey = key === undefined ? null : `${name} ${key}`;
    const runningJob =
      jobKey === null ? undefined : [...getJobs(workspace).values()].find((it) => it.key === jobKey);
    const id = runningJob?.job_id ?? randomUUID();
    if (!runningJob) {
      getJobs(workspace).set(id, { job_id: id, status: "running", key: jobKey });
      scheduleFinish(workspace, now + delayMs, { id, userId: user.id, input, needs: [...requirements] });
    }
    return Response.json({ job_id: id, status_url: `/api/v1/jobs/${id}` }, { status: 202 });
  };
  /** Does the work immediately and returns its result, unless the switch "jobs" asks for a job. */
  const runImmediately = (context: JobContext, input: Input) =>
    getJobMode(context.workspace) === "usual" ? work(context, input) : start(context, input);
  return Object.assign(start, { runImmediately });
}

function runWork(work: () => unknown): Omit<Job, "job_id"> {
  try {
    // Copy the result, or later changes to the data would show up in it.
    return { status: "succeeded", result_status: 200, result: JSON.parse(JSON.stringify(work() ?? null)) };
  } catch (error) {
    if (!(error instanceof HttpError)) console.error(error);
    const { status, detail, message } =
      error instanceof HttpError ? error : new HttpError(500, "The job failed");
    return { status: "failed", result_status: status, result: { detail }, error: message };
  }
}

export const jobRoutes = [
  get("/jobs/:job", "member", ({ workspace, params }): Job => {
    const { key: _, ...job } = requireFound(getJobs(workspace).get(params.job));
    return job;
  }),
];
