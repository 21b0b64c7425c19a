import { z } from "zod";
import type { PolicyScope } from "#shared/ipc.ts";
import { compareSemver, parseSemver } from "./update-security.ts";

const REFRESH_INTERVAL_MS = 60 * 60_000;

const ScopeSchema = z.enum(["everyone", "pilot", "none"] satisfies PolicyScope[]);
const VersionSchema = z.string().trim().min(1).max(64).nullable();

const ServerPolicySchema = z.object({
  minimum_version: VersionSchema,
  force_security_update: z.boolean(),
  scope: ScopeSchema.default("everyone"),
});

const SavedSchema = z.object({
  minimumVersion: VersionSchema,
  force: z.boolean(),
  scope: ScopeSchema,
  fetchedAt: z.number(),
});

export type PolicyRecord = z.infer<typeof SavedSchema>;

/** How the policy applies to the running version. */
export interface PolicyDecision {
  /** Whether the running version is older than the minimum. */
  required: boolean;
  /** Whether the application is blocked until it is updated. */
  force: boolean;
  minimumVersion: string | null;
  minimumUnreadable: boolean;
  scope: PolicyScope;
  source: "none" | "saved" | "server";
  checkedAt: number | null;
}

export const NO_POLICY: PolicyDecision = {
  required: false,
  force: false,
  minimumVersion: null,
  minimumUnreadable: false,
  scope: "none",
  source: "none",
  checkedAt: null,
};

export function decide(
  currentVersion: string,
  policy: PolicyRecord | null,
  source: PolicyDecision["source"],
): PolicyDecision {
  if (!policy) return { ...NO_POLICY, source };
  const { minimumVersion: minimum, force, scope, fetchedAt } = policy;
  const isReadable = minimum === null || parseSemver(minimum) !== null;
  // If a version can't be parsed, require the update.
  const required =
    minimum !== null &&
    (!isReadable || !parseSemver(currentVersion) || compareSemver(currentVersion, minimum) < 0);
  return {
    required,
    force: required && force,
    minimumVersion: isReadable ? minimum : null,
    minimumUnreadable: !isReadable,
    scope,
    source,
    checkedAt: fetchedAt,
  };
}

export interface PolicyManagerOptions {
  currentVersion: string;
  /** False in development and when running from source. */
  enabled: boolean;
  /** Returns the service's response, or null if there is no policy to apply. */
  fetchPolicy(): Promise<unknown>;
  store: { read(): unknown; write(policy: PolicyRecord): void };
  onChange(decision: PolicyDecision): void;
}

/** Enforces the minimum version that the service requires. */
export class PolicyManager {
  decision = NO_POLICY;
  #options: PolicyManagerOptions;
  #pendingRefresh: Promise<PolicyDecision> | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(options: PolicyManagerOptions) {
    this.#options = options;
  }

  /** Whether the host must refuse the page's requests. */
  get blocks(): boolean {
    return this.#options.enabled && this.decision.force;
  }

  /** Applies the saved policy immediately, then asks the service. */
  async start(): Promise<void> {
    const { enabled, store } = this.#options;
    if (!enabled) return;
    try {
      this.#apply(SavedSchema.parse(store.read()), "saved");
    } catch {}
    await this.refresh();
  }

  stop(): void {
    clearTimeout(this.#timer);
  }

  /** Fetches the policy again. Simultaneous calls share one request. */
  refresh(): Promise<PolicyDecision> {
    if (!this.#options.enabled) return Promise.resolve(this.decision);
    this.#pendingRefresh ??= this.#fetchAndApply().finally(() => {
      this.#pendingRefresh = null;
    });
    return this.#pendingRefresh;
  }

  async #fetchAndApply(): Promise<PolicyDecision> {
    try {
      const response = await this.#options.fetchPolicy();
      if (response) {
        const { minimum_version, force_security_update, scope } = ServerPolicySchema.parse(response);
        const policy = {
          minimumVersion: minimum_version,
          force: force_security_update,
          scope,
          fetchedAt: Date.now(),
        };
        this.#apply(policy, "server");
        this.#options.store.write(policy);
      }
    } catch {
      // Keep the last policy if the service can't be reached or its response is invalid.
    }
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.refresh(), REFRESH_INTERVAL_MS);
    return this.decision;
  }

  #apply(policy: PolicyRecord, source: PolicyDecision["source"]): void {
    const previous = this.decision;
    this.decision = decide(this.#options.currentVersion, policy, source);
    const watchedFields = [
      "required",
      "force",
      "minimumVersion",
      "minimumUnreadable",
      "source",
      "checkedAt",
    ] as const;
    if (watchedFields.some((field) => this.decision[field] !== previous[field]))
      this.#options.onChange(this.decision);
  }
}
