import { API_CONFIG } from "#core/api/config.ts";
import { signInDeveloper } from "#service/identity/identity.ts";
import { handleRequest } from "#service/kernel/answer.ts";
import { createControl } from "#service/kernel/control.ts";
import { PEOPLE, WORKSPACES } from "#service/kernel/service.ts";

export interface Member {
  /** The default is the owner. */
  role?: keyof typeof PEOPLE;
  /** The default is the live workspace. */
  workspace?: keyof typeof WORKSPACES;
}

/** Parses a call such as "POST /leads". The default method is GET, and the path is relative to the API root. */
export function parseCall(call: string): { method?: string; path: string } {
  const parts = /^(?<method>[A-Z]+) (?<path>.*)$/.exec(call)?.groups;
  return { method: parts?.method, path: parts?.path ?? call };
}

/** Creates a sample service in this process, with functions that call it directly instead of through the page. */
export function createTestService({ role = "owner", workspace = "live" }: Member) {
  const control = createControl({});
  const createToken = (person: typeof role) => signInDeveloper(control.service, PEOPLE[person]).access_token;

  /**
   * Calls the service as the signed-in user or as a colleague, and waits for jobs to finish. Throws if the call fails.
   */
  async function callService<Result>(call: string, body?: unknown, member: Member = {}): Promise<Result> {
    const { method = "GET", path } = parseCall(call);
    const isForm = body instanceof FormData;
    const request = new Request(API_CONFIG.apiUrl + API_CONFIG.apiPrefix + path, {
      method,
      headers: {
        authorization: `Bearer ${createToken(member.role ?? role)}`,
        "x-organization-id": WORKSPACES[member.workspace ?? workspace].id,
      },
      body: isForm || body === undefined ? body : JSON.stringify(body),
    });
    const response = await handleRequest(control, request);
    const text = await response?.text();
    if (!response?.ok) throw new Error(`${call} was answered with ${response?.status} ${text}`);
    const value = text ? JSON.parse(text) : undefined;
    return response.status === 202 && value?.status_url ? waitForJob(value.job_id, member) : value;
  }

  async function waitForJob<Result>(jobId: string, member: Member): Promise<Result> {
    for (;;) {
      control.advance(1000);
      const job = await callService<{ status: string; result: Result }>(`/jobs/${jobId}`, undefined, member);
      if (job.status === "succeeded") return job.result;
      if (job.status === "failed") throw new Error(`The job failed: ${JSON.stringify(job.result)}`);
    }
  }

  return {
    control,
    callService,
    person: PEOPLE[role],
    workspaceId: WORKSPACES[workspace].id,
    getToken: () => createToken(role),
  };
}

export type TestService = ReturnType<typeof createTestService>;
