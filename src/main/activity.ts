const JOB_POLL = /\/api\/v1\/jobs\/([0-9a-f-]{36})(?:$|\?)/;

/**
 * After this time, a job counts as ended. Otherwise, a job that nobody polls would count as running forever.
 */
const JOB_LIMIT_MS = 20 * 60_000;

/** Tracks running writes, uploads and jobs, so that an update doesn't interrupt them. */
export class ActivityTracker {
  #running = { request: 0, upload: 0 };
  /** The start time of each background job of the service, by job id. */
  #jobs = new Map<string, number>();
  #waiting: (() => void)[] = [];
  #now: () => number;

  constructor(now: () => number = Date.now) {
    this.#now = now;
  }

  /** Counts a write or an upload as running until the returned function is called. */
  begin(kind: "request" | "upload"): () => void {
    this.#running[kind]++;
    let running = true;
    return () => {
      if (running) this.#running[kind]--;
      running = false;
      if (this.#isIdle) for (const done of this.#waiting.splice(0)) done();
    };
  }

  /** Resolves when no write or upload is running. */
  async idle(): Promise<void> {
    if (!this.#isIdle) await new Promise<void>((done) => this.#waiting.push(done));
  }

  get #isIdle() {
    return this.#running.request + this.#running.upload === 0;
  }

  /** Detects when the service starts or ends a job, from its responses. */
  observe(method: string, url: string, status: number, body: Uint8Array) {
    const polled = JOB_POLL.exec(url)?.[1];
    if (status !== 202 && !polled) return;
    let answer: { job_id?: unknown; status?: unknown } | null;
    try {
      answer = JSON.parse(new TextDecoder().decode(body));
    } catch {
      return;
    }
    if (status === 202 && method !== "GET" && typeof answer?.job_id === "string") {
      this.#jobs.set(answer.job_id, this.#now());
    }
    if (polled && (answer?.status === "succeeded" || answer?.status === "failed")) this.#jobs.delete(polled);
  }

  /** Returns a sentence that tells the user what is running, or null if nothing is. */
  busy(): string | null {
    for (const [id, since] of this.#jobs) {
      if (this.#now() - since > JOB_LIMIT_MS) this.#jobs.delete(id);
    }
    if (this.#running.upload > 0) return "An upload is still running.";
    if (this.#jobs.size > 0) return "An import or sync is still running.";
    if (this.#running.request > 0) return "A change is being saved.";
    return null;
  }
}
