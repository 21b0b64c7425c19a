const JOB_POLL_URL = /\/api\/v1\/jobs\/([0-9a-f-]{36})(?:$|\?)/;

/**
 * After this time, a job counts as ended. Otherwise, a job that nobody polls would count as running forever.
 */
const JOB_LIMIT_MS = 20 * 60_000;

/** Tracks running writes, uploads and jobs, so that an update doesn't interrupt them. */
export class ActivityTracker {
  #running = { request: 0, upload: 0 };
  /** The start time of each background job of the service, by job id. */
  #jobs = new Map<string, number>();
  #idleCallbacks: (() => void)[] = [];
  #now: () => number;

  constructor(now: () => number = Date.now) {
    this.#now = now;
  }

  /** Counts a write or an upload as running until the returned function is called. */
  begin(kind: "request" | "upload"): () => void {
    this.#running[kind]++;
    let isRunning = true;
    return () => {
      if (isRunning) this.#running[kind]--;
      isRunning = false;
      if (this.#isIdle) for (const done of this.#idleCallbacks.splice(0)) done();
    };
  }

  /** Resolves when no write or upload is running. */
  async waitUntilIdle(): Promise<void> {
    if (!this.#isIdle) await new Promise<void>((done) => this.#idleCallbacks.push(done));
  }

  get #isIdle() {
    return this.#running.request + this.#running.upload === 0;
  }

  /** Detects when the service starts or ends a job, from its responses. */
  observe(method: string, url: string, status: number, body: Uint8Array) {
    const polledJobId = JOB_POLL_URL.exec(url)?.[1];
    if (status !== 202 && !polledJobId) return;
    let response: { job_id?: unknown; status?: unknown } | null;
    try {
      response = JSON.parse(new TextDecoder().decode(body));
    } catch {
      return;
    }
    const hasStartedJob = status === 202 && method !== "GET";
    if (hasStartedJob && typeof response?.job_id === "string") this.#jobs.set(response.job_id, this.#now());
    const hasEnded = response?.status === "succeeded" || response?.status === "failed";
    if (polledJobId && hasEnded) this.#jobs.delete(polledJobId);
  }

  /** Returns a sentence that tells the user what is running, or null if nothing is. */
  getBusyReason(): string | null {
    for (const [id, startedAt] of this.#jobs) {
      if (this.#now() - startedAt > JOB_LIMIT_MS) this.#jobs.delete(id);
    }
    if (this.#running.upload > 0) return "An upload is still running.";
    if (this.#jobs.size > 0) return "An import or sync is still running.";
    if (this.#running.request > 0) return "A change is being saved.";
    return null;
  }
}
