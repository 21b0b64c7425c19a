/*
 * Maps a plan's stage to what the pages show: a label with a tone, the step to open first and
 * which steps count as done. Stages are plain strings from the plan, so each lookup here has an
 * answer for a stage it doesn't know. The steps are a constant list, and the step type is derived
 * from its ids.
 */
import { sumBy } from "#shared/arithmetic.ts";

const DRAFT_STAGE = { label: "Draft", tone: "neutral" } as const;

const PLAN_STAGES = new Map<string, { label: string; tone: "neutral" | "pass" | "fail" }>([
  ["draft", DRAFT_STAGE],
  ["created", { label: "Sent to Amazon", tone: "neutral" }],
  ["packing", { label: "Choose packing", tone: "neutral" }],
  ["packed", { label: "Boxes sent", tone: "neutral" }],
  ["placement", { label: "Choose placement", tone: "neutral" }],
  ["transport", { label: "Choose transport", tone: "neutral" }],
  ["confirmed", { label: "Ready to ship", tone: "pass" }],
  ["shipped", { label: "Shipped", tone: "pass" }],
  ["cancelled", { label: "Cancelled", tone: "fail" }],
  ["amazon", { label: "From Seller Central", tone: "neutral" }],
]);

/**
 * A stage that isn't in the map is shown as Draft instead of failing.
 */
export const getPlanStage = (stage: string) => PLAN_STAGES.get(stage) ?? DRAFT_STAGE;

export const SHIPMENT_STEPS = [
  { id: "products", label: "Add products", hint: "SKUs, quantities, owners, case packs and costs" },
  { id: "pack", label: "Pack", hint: "Boxes, dimensions, weights and what goes in each" },
  { id: "confirm", label: "Confirm", hint: "Placement, transport, labels and tracking" },
] as const;

export type ShipmentStep = (typeof SHIPMENT_STEPS)[number]["id"];

export const initialStep = (stage: string): ShipmentStep => (stage === "draft" ? "products" : "confirm");

/**
 * Returns undefined for null or for text that isn't a step id, so the caller can fall back to
 * another step.
 */
export const parseStep = (text: string | null) => SHIPMENT_STEPS.find(({ id }) => id === text)?.id;

export function isStepDone(step: ShipmentStep, stage: string, hasProducts: boolean, areBoxesValid: boolean) {
  if (step === "products") return hasProducts;
  // Boxes matter only up to the packing stage. At "packing" the step is done if the boxes are
  // valid; at "packed" it is done even if `areBoxesValid` is false.
  if (step === "pack") return areBoxesValid || !["draft", "created", "packing"].includes(stage);
  return stage === "confirmed" || stage === "shipped";
}

export const countPlannedUnits = (items: readonly { quantity: number }[]) =>
  sumBy(items, ({ quantity }) => quantity);
