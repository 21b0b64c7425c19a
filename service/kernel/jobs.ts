import { randomUUID } from "node:crypto";
import { found, Refusal } from "./refusal.ts";
import { get } from "./route.ts";
import { after, stateOf, type Workspace } from "./workspace.ts";

interface Job {
  job_id: string;
  status: "running" | "succeeded" | "failed";
  result?: unknown;
  result_status?: number;
  error?: string;
}

const jobs = stateOf((_: Workspace) => new Map<string, Job>());

/** Starts a deferred job; its 202 answer names the address to ask for the outcome. */
export function defer(workspace: Workspace, ms: number, work: () => unknown): Response {
  const job: Job = { job_id: randomUUID(), status: "running" };
  jobs(workspace).set(job.job_id, job);
  after(workspace, ms, () => {
    try {
      job.result = work() ?? null;
      job.result_status = 200;
      job.status = "succeeded";
    } catch (error) {
      const refusal = error instanceof Refusal ? error : new Refusal(500, "The job failed");
      job.result = { detail: refusal.detail };
      job.result_status = refusal.status;
      job.error = refusal.message;
      job.status = "failed";
      if (refusal !== error) console.error(error);
    }
  });
  return Response.json({ job_id: job.job_id, status_url: `/api/v1/jobs/${job.job_id}` }, { status: 202 });
}

export const jobRoutes = [
  get("/jobs/:job", "viewer", ({ workspace, params }) => found(jobs(workspace).get(params.job))),
];
