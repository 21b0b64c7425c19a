import { createUuid } from "./random.ts";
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
export const US_MARKETPLACE: Marketplace = {
  id: "ATVPDKIKX0DER",
  name: "Amazon.com",
  country: "US",
  currency: "USD",
};
const GERMAN_MARKETPLACE: Marketplace = {
  id: "A1PA6795UKMFR9",
  name: "Amazon.de",
  country: "DE",
  currency: "EUR",
};

export const DEFAULT_TRAITS = { hasKeepa: true, marketplace: US_MARKETPLACE, postingLagDays: 2 };

type SampleTraits = Pick<WorkspaceRecord, "name" | "mode"> &
  Partial<typeof DEFAULT_TRAITS> & { isSolo?: boolean };

const createSample = (key: string, traits: SampleTraits) => ({
  id: createUuid(`workspace ${key}`),
  ...traits,
});

/**
 * The sample workspaces. Their IDs never change. All `PEOPLE` are members, except in a solo workspace, which only has
 * its owner.
 */
export const WORKSPACES: Record<SampleName, ReturnType<typeof createSample>> = {
  live: createSample("live", { name: "Harbor & Lane", mode: "live" }),
  quiet: createSample("quiet", {
    name: "Alder Street Supply",
    mode: "live",
    hasKeepa: false,
    postingLagDays: 9,
  }),
  europe: createSample("europe", {
    name: "Lindqvist Handel",
    mode: "live",
    marketplace: GERMAN_MARKETPLACE,
    isSolo: true,
  }),
  setup: createSample("setup", { name: "Northfield Goods", mode: "setup" }),
  bare: createSample("bare", { name: "Pinecrest Trading", mode: "setup", hasKeepa: false }),
  demo: createSample("demo", { name: "Demo Workspace", mode: "demo" }),
};
