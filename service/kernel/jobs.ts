import { randomUUID } from "node:crypto";
import { type Need, NO_AMAZON, need } from "./access.ts";
import { DAY } from "./clock.ts";
import { task } from "./due.ts";
import { found, Refusal, refuse } from "./refusal.ts";
import { get } from "./route.ts";
import { stateOf } from "./state.ts";
import { switchOf } from "./switches.ts";
import type { User, Workspace } from "./workspace.ts";

interface Job {
  job_id: string;
  status: "running" | "succeeded" | "failed";
  result?: unknown;
  result_status?: number;
  error?: string;
}

/** Who started a job. While the job's work runs, `now` is the time when the job ends. */
interface Starter {
  workspace: Workspace;
  user: User;
  now: number;
  /** Requirements that the workspace must still meet when the job ends. */
  needs?: readonly Need[];
}

interface Started<Input> {
  id: string;
  userId: string;
  input: Input;
  needs?: Need[];
}

const jobs = stateOf("kernel.jobs", (_: Workspace) => new Map<string, Job & { key: string | null }>());
/** "always" runs work as a job even if it's usually done immediately. "failing" does that too, and every job fails. */
const jobMode = switchOf("jobs", ["usual", "always", "failing"]);

const forget = task("kernel.forget-job", (workspace, id: string) => jobs(workspace).delete(id));

/**
 * Defines slow work: `const sync = job("business.sync", 3 * SECOND, ({ workspace }, input: Input) => result)`. A
 * handler returns `sync(member, input)`, a 202 with the URL of the result. The work runs after `ms` milliseconds. The
 * job fails if the work refuses, or if the workspace no longer meets the route's needs. If a job with the same `key` is
 * running, starting another returns that one.
 */
export function job<Input = void>(name: string, ms: number, work: (by: Starter, input: Input) => unknown) {
  const finish = task(name, (workspace, started: Started<Input>, at, now) => {
    const outcome = outcomeOf(() => {
      if (jobMode(workspace) === "failing")
        refuse(424, { ...NO_AMAZON, reason: "This stopped because the connection to Amazon was lost." });
      need(workspace, ...(started.needs ?? []));
      const user =
        workspace.users.get(started.userId) ??
        refuse(403, "The person who started this has left the workspace.");
      return work({ workspace, user, now: at }, started.input);
    });
    Object.assign(jobs(workspace).get(started.id)!, outcome, { key: null });
    forget(workspace, now + DAY, started.id);
  });

  const start = (
    { workspace, user, now, needs = [] }: Starter,
    input: Input,
    { key }: { key?: string } = {},
  ): Response => {
    const own = key === undefined ? null : `${name} ${key}`;
    const running = own === null ? undefined : [...jobs(workspace).values()].find((it) => it.key === own);
    const id = running?.job_id ?? randomUUID();
    if (!running) {
      jobs(workspace).set(id, { job_id: id, status: "running", key: own });
      finish(workspace, now + ms, { id, userId: user.id, input, needs: [...needs] });
    }
    return Response.json({ job_id: id, status_url: `/api/v1/jobs/${id}` }, { status: 202 });
  };
  /** Does the work immediately and returns its result, unless the switch "jobs" asks for a job. */
  const orAtOnce = (by: Starter, input: Input) =>
    jobMode(by.workspace) === "usual" ? work(by, input) : start(by, input);
  return Object.assign(start, { orAtOnce });
}

function outcomeOf(work: () => unknown): Omit<Job, "job_id"> {
  try {
    // Copy the result, or later changes to the data would show up in it.
    return { status: "succeeded", result_status: 200, result: JSON.parse(JSON.stringify(work() ?? null)) };
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(error);
    const { status, detail, message } = error instanceof Refusal ? error : new Refusal(500, "The job failed");
    return { status: "failed", result_status: status, result: { detail }, error: message };
  }
}

export const jobRoutes = [
  get("/jobs/:job", "member", ({ workspace, params }): Job => {
    const { key: _, ...job } = found(jobs(workspace).get(params.job));
    return job;
  }),
];
