import type { z } from "zod";
import type { Permission, Requirement } from "#service/kernel/access.ts";
import { parseTypedValue } from "#service/kernel/typed-values.ts";
import type { PlanContext } from "../plan.ts";

interface StepRule {
  /** Amazon's name for the step. */
  operation: string;
  stages: readonly string[];
  /** Defaults to the right to send shipments. */
  permission?: Permission;
  /** Defaults to a real workspace that is connected to Amazon. */
  requirements?: readonly Requirement[];
}

export interface Step extends StepRule {
  /**
   * Throws if the step can't be sent. Otherwise, returns a function to call once Amazon has accepted the step. That
   * function applies the step and returns a message for the user.
   */
  prepare(context: PlanContext, body: unknown): () => string;
}

export const defineStep = <Body extends z.ZodType>(
  rule: StepRule,
  schema: Body,
  prepare: (context: PlanContext, body: z.output<Body>) => () => string,
): Step => ({ ...rule, prepare: (context, body) => prepare(context, parseTypedValue(schema, body)) });
