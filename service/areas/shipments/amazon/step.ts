import type { z } from "zod";
import type { Need, Right } from "#service/kernel/access.ts";
import { typedValue } from "#service/kernel/typed-values.ts";
import type { Scene } from "../plan.ts";

interface StepRule {
  /** Amazon's name for the step. */
  operation: string;
  stages: readonly string[];
  /** Defaults to the right to send shipments. */
  right?: Right;
  /** Defaults to a real workspace that is connected to Amazon. */
  needs?: readonly Need[];
}

export interface Step extends StepRule {
  /**
   * Throws if the step can't be sent. Otherwise, returns a function to call once Amazon has accepted the step. That
   * function applies the step and returns a message for the user.
   */
  prepare(scene: Scene, body: unknown): () => string;
}

export const step = <Body extends z.ZodType>(
  rule: StepRule,
  schema: Body,
  prepare: (scene: Scene, body: z.output<Body>) => () => string,
): Step => ({ ...rule, prepare: (scene, body) => prepare(scene, typedValue(schema, body)) });
