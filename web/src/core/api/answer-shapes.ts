import { isRecord } from "./api-error.ts";

/**
 * A type, reduced to what can be checked in JSON. A number is an index into `records`. The check allows for a newer
 * service: it accepts unknown fields and any string in a union of strings, and treats null like a missing field.
 */
export type Shape =
  "anything" | "null" | "absent" | "string" | "number" | "boolean" | { oneOf: Shape[] } | ListShape | number;

export interface ListShape {
  list: Shape;
  /** The types of a tuple's first elements. The others have the type `list`. */
  first?: Shape[];
}

export interface RecordShape {
  members: Record<string, Shape>;
  /** The type of a dictionary's values. */
  values?: Shape;
  /** Set if all fields are optional. */
  canBeEmpty?: true;
}

/** Generated from the operations' types during the build, by `scripts/lib/answer-shapes.ts`. */
export interface ResponseShapes {
  /** The response type for each "METHOD /path", with `*` for each path parameter. More specific paths come first. */
  routes: Record<string, Shape>;
  records: RecordShape[];
}

/** The location of a mismatch if the value itself doesn't match, not just a part of it. */
const WHOLE_VALUE = "";

const allowsMissing = (shape: Shape, missing: "null" | "absent"): boolean =>
  shape === missing ||
  shape === "anything" ||
  (typeof shape === "object" && "oneOf" in shape && shape.oneOf.includes(missing));

/**
 * Returns a function that finds where a response doesn't match its operation's type, such as "answer.items[3].cost". If
 * the response matches, the function also normalizes missing values to null or absent, depending on the type. Code such
 * as `= []` and `!== null` relies on that.
 */
export function createResponseCheck({ routes, records }: ResponseShapes) {
  const patterns = Object.entries(routes).map(([route, shape]) => ({ segments: route.split("/"), shape }));
  /**
   * The corrections for missing values. They are applied after the whole response has matched, because a record may
   * first be compared with several types.
   */
  const corrections: (() => void)[] = [];

  function findMismatch(value: unknown, shape: Shape): string | undefined {
    if (shape === "anything") return undefined;
    if (shape === "null" || shape === "absent")
      return value === null || value === undefined ? undefined : WHOLE_VALUE;
    if (typeof shape === "string") return typeof value === shape ? undefined : WHOLE_VALUE;
    // A number is the index of a record's type.
    if (typeof shape === "number")
      return isRecord(value) ? findRecordMismatch(value, records[shape]!) : WHOLE_VALUE;
    if ("oneOf" in shape) return findUnionMismatch(value, shape.oneOf);
    return Array.isArray(value) ? findListMismatch(value, shape) : WHOLE_VALUE;
  }

  /** If no choice matches, returns the longest location, because it belongs to the most similar choice. */
  function findUnionMismatch(value: unknown, choices: readonly Shape[]): string | undefined {
    let longestMismatch = WHOLE_VALUE;
    const previousCorrectionCount = corrections.length;
    for (const choice of choices) {
      const mismatch = findMismatch(value, choice);
      if (mismatch === undefined) return undefined;
      // Remove the corrections for this choice.
      corrections.length = previousCorrectionCount;
      if (mismatch.length > longestMismatch.length) longestMismatch = mismatch;
    }
    return longestMismatch;
  }

  function findListMismatch(
    value: readonly unknown[],
    { list: elementShape, first: firstShapes }: ListShape,
  ) {
    for (let index = 0; index < Math.max(value.length, firstShapes?.length ?? 0); index++) {
      const mismatch = findMismatch(value[index], firstShapes?.[index] ?? elementShape);
      if (mismatch !== undefined) return `[${index}]${mismatch}`;
    }
    return undefined;
  }

  function findRecordMismatch(record: Record<string, unknown>, { members, values, canBeEmpty }: RecordShape) {
    const checkedFields = values === undefined ? members : { ...members, ...record };
    for (const name in checkedFields) {
      const value = record[name];
      const shape = Object.hasOwn(members, name) ? members[name]! : values!;
      const mismatch = findMismatch(value, shape);
      if (mismatch !== undefined) return `.${name}${mismatch}`;
      if (value === null && !allowsMissing(shape, "null")) corrections.push(() => delete record[name]);
      if (value === undefined && !allowsMissing(shape, "absent"))
        corrections.push(() => (record[name] = null));
    }
    const hasKnownField = Object.keys(record).some((name) => name in members);
    return canBeEmpty || hasKnownField ? undefined : WHOLE_VALUE;
  }

  /**
   * Checks the top level more strictly than nested values: `null` isn't the same as an empty body, and a record needs
   * at least one known field.
   */
  function findResponseMismatch(response: unknown, shape: Shape): string | undefined {
    if (response === null) return allowsMissing(shape, "null") ? undefined : WHOLE_VALUE;
    const fieldNames = isRecord(response) ? Object.keys(response) : [];
    const hasKnownField = (choice: Shape): boolean => {
      if (typeof choice === "object") return "oneOf" in choice && choice.oneOf.some(hasKnownField);
      if (typeof choice === "string") return choice === "anything";
      const { members, values } = records[choice]!;
      return values !== undefined || fieldNames.some((name) => Object.hasOwn(members, name));
    };
    const mismatch = findMismatch(response, shape);
    if (mismatch !== undefined) return mismatch;
    return fieldNames.length === 0 || hasKnownField(shape) ? undefined : WHOLE_VALUE;
  }

  return (method: string, path: string, response: unknown): string | undefined => {
    const requestSegments = `${method} ${path.replace(/\?.*/, "")}`.split("/");
    const pattern = patterns.find(
      ({ segments }) =>
        segments.length === requestSegments.length &&
        segments.every((it, index) => it === "*" || it === requestSegments[index]),
    );
    const mismatch = pattern && findResponseMismatch(response, pattern.shape);
    const pendingCorrections = corrections.splice(0);
    if (mismatch !== undefined) return `answer${mismatch}`;
    for (const applyCorrection of pendingCorrections) applyCorrection();
    return undefined;
  };
}
