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
  mayBeEmpty?: true;
}

/** Generated from the operations' types during the build, by `scripts/lib/answer-shapes.ts`. */
export interface AnswerShapes {
  /** The response type for each "METHOD /path", with `*` for each path parameter. More specific paths come first. */
  routes: Record<string, Shape>;
  records: RecordShape[];
}

const names = (shape: Shape, nothing: "null" | "absent"): boolean =>
  shape === nothing ||
  shape === "anything" ||
  (typeof shape === "object" && "oneOf" in shape && shape.oneOf.includes(nothing));

/**
 * Returns a function that finds where a response doesn't match its operation's type, such as "answer.items[3].cost". If
 * the response matches, the function also normalizes missing values to null or absent, depending on the type. Code such
 * as `= []` and `!== null` relies on that.
 */
export function createAnswerCheck({ routes, records }: AnswerShapes) {
  const patterns = Object.entries(routes).map(([route, shape]) => ({ segments: route.split("/"), shape }));
  /**
   * The corrections for missing values. They are applied after the whole response has matched, because a record may
   * first be compared with several types.
   */
  const mends: (() => void)[] = [];

  function misfit(value: unknown, shape: Shape): string | undefined {
    if (shape === "anything") return undefined;
    if (shape === "null" || shape === "absent") return value === null || value === undefined ? undefined : "";
    if (typeof shape === "string") return typeof value === shape ? undefined : "";
    if (typeof shape === "number") return isRecord(value) ? misfitOfRecord(value, records[shape]!) : "";
    if ("oneOf" in shape) {
      let deepest = "";
      const planned = mends.length;
      for (const choice of shape.oneOf) {
        const place = misfit(value, choice);
        if (place === undefined) return undefined;
        mends.length = planned;
        if (place.length > deepest.length) deepest = place;
      }
      return deepest;
    }
    if (!Array.isArray(value)) return "";
    const { list, first } = shape;
    for (let index = 0; index < Math.max(value.length, first?.length ?? 0); index++) {
      const place = misfit(value[index], first?.[index] ?? list);
      if (place !== undefined) return `[${index}]${place}`;
    }
  }

  function misfitOfRecord(record: Record<string, unknown>, { members, values, mayBeEmpty }: RecordShape) {
    for (const name in values !== undefined ? { ...members, ...record } : members) {
      const value = record[name];
      const shape = Object.hasOwn(members, name) ? members[name]! : values!;
      const place = misfit(value, shape);
      if (place !== undefined) return `.${name}${place}`;
      if (value === null && !names(shape, "null")) mends.push(() => delete record[name]);
      if (value === undefined && !names(shape, "absent")) mends.push(() => (record[name] = null));
    }
    return mayBeEmpty || Object.keys(record).some((name) => name in members) ? undefined : "";
  }

  /**
   * Checks the top level more strictly than nested values: `null` isn't the same as an empty body, and a record needs
   * at least one known field.
   */
  function misfitOfWhole(answer: unknown, shape: Shape): string | undefined {
    if (answer === null) return names(shape, "null") ? undefined : "";
    const sent = isRecord(answer) ? Object.keys(answer) : [];
    const knowsOne = (choice: Shape): boolean => {
      if (typeof choice === "object") return "oneOf" in choice && choice.oneOf.some(knowsOne);
      if (typeof choice === "string") return choice === "anything";
      const { members, values } = records[choice]!;
      return values !== undefined || sent.some((name) => Object.hasOwn(members, name));
    };
    return misfit(answer, shape) ?? (sent.length === 0 || knowsOne(shape) ? undefined : "");
  }

  return (method: string, path: string, answer: unknown): string | undefined => {
    const asked = `${method} ${path.replace(/\?.*/, "")}`.split("/");
    const pattern = patterns.find(
      ({ segments }) =>
        segments.length === asked.length && segments.every((it, at) => it === "*" || it === asked[at]),
    );
    const place = pattern && misfitOfWhole(answer, pattern.shape);
    for (const mend of mends.splice(0)) if (place === undefined) mend();
    return place === undefined ? undefined : `answer${place}`;
  };
}
