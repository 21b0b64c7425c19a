import { isRecord } from "./api-error.ts";

/**
 * What of a type can be seen in JSON. A number stands for one of the `records`. It is lenient where a newer service
 * may differ: any text is a word of a union, null and absent stand for each other, and further members are ignored.
 */
export type Shape =
  "anything" | "null" | "absent" | "string" | "number" | "boolean" | { oneOf: Shape[] } | ListShape | number;

export interface ListShape {
  list: Shape;
  /** Of a tuple's fixed places. */
  first?: Shape[];
}

export interface RecordShape {
  members: Record<string, Shape>;
  /** Of a dictionary's values. */
  values?: Shape;
  /** No member is required. */
  mayBeEmpty?: true;
}

/** Made from the operations' types by `scripts/lib/answer-shapes.ts` as the page is built. */
export interface AnswerShapes {
  /** By "METHOD /path", a star for each argument; the more fixed segments, the earlier. */
  routes: Record<string, Shape>;
  records: RecordShape[];
}

const names = (shape: Shape, nothing: "null" | "absent"): boolean =>
  shape === nothing ||
  shape === "anything" ||
  (typeof shape === "object" && "oneOf" in shape && shape.oneOf.includes(nothing));

/**
 * Tells where an answer isn't what its operation's type says, such as "answer.items[3].cost", if anywhere. In one that
 * fits, a member without a value is made null or absent, as its type has it: `= []` and `!== null` rely on that.
 */
export function createAnswerCheck({ routes, records }: AnswerShapes) {
  const patterns = Object.entries(routes).map(([route, shape]) => ({ segments: route.split("/"), shape }));
  /** Put off until the whole answer fits, since a record may be held against several choices. */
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

  /** Stricter than with a part of it: `null` is no empty body, and a record of nothing but strangers is not ours. */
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
