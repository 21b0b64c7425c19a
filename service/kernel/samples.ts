import { uuidOf } from "./random.ts";
import type { Marketplace, Role, SampleName, WorkspaceRecord } from "./workspace.ts";

/** The sample users: one for each role, and one without a display name. */
export const PEOPLE = {
  owner: { email: "owner@zanquill.example", name: "Nora Lindqvist", role: "owner" },
  admin: { email: "admin@zanquill.example", name: "Mateo Alvarez", role: "admin" },
  analyst: { email: "analyst@zanquill.example", name: "Priya Raman", role: "analyst" },
  viewer: { email: "viewer@zanquill.example", name: "Tom Becker", role: "viewer" },
  nameless: { email: "j.okafor@zanquill.example", name: "", role: "analyst" },
} as const satisfies Record<string, { email: string; name: string; role: Role }>;
export type Person = keyof typeof PEOPLE;

/** The marketplace that the sample world simulates. */
export const US: Marketplace = { id: "ATVPDKIKX0DER", name: "Amazon.com", country: "US", currency: "USD" };
const GERMANY: Marketplace = { id: "A1PA6795UKMFR9", name: "Amazon.de", country: "DE", currency: "EUR" };

export const USUAL_TRAITS = { hasKeepa: true, marketplace: US, postingLagDays: 2 };

type Traits = Pick<WorkspaceRecord, "name" | "mode"> & Partial<typeof USUAL_TRAITS> & { isSolo?: boolean };

const sample = (key: string, traits: Traits) => ({ id: uuidOf(`workspace ${key}`), ...traits });

/**
 * The sample workspaces. Their IDs never change. All `PEOPLE` are members, except in a solo workspace, which only has
 * its owner.
 */
export const WORKSPACES: Record<SampleName, ReturnType<typeof sample>> = {
  live: sample("live", { name: "Harbor & Lane", mode: "live" }),
  quiet: sample("quiet", { name: "Alder Street Supply", mode: "live", hasKeepa: false, postingLagDays: 9 }),
  europe: sample("europe", { name: "Lindqvist Handel", mode: "live", marketplace: GERMANY, isSolo: true }),
  setup: sample("setup", { name: "Northfield Goods", mode: "setup" }),
  bare: sample("bare", { name: "Pinecrest Trading", mode: "setup", hasKeepa: false }),
  demo: sample("demo", { name: "Demo Workspace", mode: "demo" }),
};
