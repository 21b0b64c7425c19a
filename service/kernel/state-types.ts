/** Holds kept state against the types that the code has now. It asks the compiler, which takes a second or two. */
import { join } from "node:path";
import type { Node } from "typescript/ast";
import * as is from "typescript/ast/is";
import { API, type Checker, type Type, TypeFlags } from "typescript/sync";

/**
 * Tells whether a value matches one type. Checks call the checker only while they are made, since
 * the compiler closes when `readStateTypes` returns.
 */
type Fits = (value: unknown) => boolean;

const ROOT = join(import.meta.dirname, "../..");

/** By their names: every state, and the data of every task. */
export function readStateTypes() {
  using compiler = new API();
  const { options } = compiler.parseConfigFile(join(ROOT, "tsconfig.json"));
  // The program is built from this entry point and its imports, so a state in a file that it
  // doesn't reach isn't found.
  const rootFiles = [join(ROOT, "service/server.ts")];
  const snapshot = compiler.createSnapshot({ createPrograms: [{ rootFiles, compilerOptions: options }] });
  const { program, checker } = snapshot.getProjects()[0]!;
  const checkOf = createChecks(checker);
  const states = new Map<string, Fits>();
  const tasks = new Map<string, Fits>();

  function visit(node: Node): void {
    node.forEachChild(visit);
    const name = is.isCallExpression(node) && node.arguments[0];
    if (!name || !is.isStringLiteral(name)) return;
    const callee = node.expression.getText();
    // Deferred, so that the checker is only asked about calls that match below.
    const made = () => checker.getTypeAtLocation(node)!;
    const signature = () => made().getCallSignatures()[0]!;
    if (callee === "store.get") states.set(name.text, checkOf(made()));
    if (/^(memberS|s)tateOf$/.test(callee))
      states.set(name.text, checkOf(checker.getReturnTypeOfSignature(signature())!));
    // The call returns a function, and the type of its third parameter (index 2) describes the
    // task's data.
    if (callee === "task") tasks.set(name.text, checkOf(checker.getParameterType(signature(), 2)!));
  }
  for (const file of program.getSourceFileNames()) {
    if (join(file).startsWith(join(ROOT, "service"))) visit(program.getSourceFile(file)!);
  }
  return { states, tasks };
}

/**
 * The first match wins. `boolean` is also a union of true and false, but is settled here before
 * `make` takes unions apart.
 */
const PLAIN: [TypeFlags, Fits][] = [
  [TypeFlags.Any | TypeFlags.Unknown, () => true],
  [TypeFlags.Never, () => false],
  [TypeFlags.Null, (value) => value === null],
  [TypeFlags.Undefined | TypeFlags.Void, (value) => value === undefined],
  [TypeFlags.StringLike, (value) => typeof value === "string"],
  [TypeFlags.NumberLike, (value) => typeof value === "number"],
  [TypeFlags.BooleanLike, (value) => typeof value === "boolean"],
];

/** As for the compiler, a record may have further members. */
function createChecks(checker: Checker) {
  const known = new Map<Type["id"], Fits>();

  function checkOf(type: Type): Fits {
    if (!known.has(type.id)) {
      // Its members may lead back to it.
      known.set(type.id, (value) => known.get(type.id)!(value));
      // Replaces the placeholder, which looks itself up only when it runs and so finds this check.
      // For a `Folder` with `children: Folder[]`, the array's item check is the placeholder.
      known.set(type.id, make(type));
    }
    return known.get(type.id)!;
  }

  function make(type: Type): Fits {
    if (type.isLiteralType()) return (value) => value === type.value;
    const plain = PLAIN.find(([flags]) => type.flags & flags);
    if (plain) return plain[1];
    if (type.isUnionType() || type.isIntersectionType()) {
      // One part has to accept the value in a union, and all parts in an intersection: `string |
      // null` takes null through its second part.
      const parts = type.getTypes().map(checkOf);
      const howMany = type.isUnionType() ? "some" : "every";
      return (value) => parts[howMany]((fits) => fits(value));
    }
    const name = type.getSymbol()?.name ?? "";
    if (/^\w+\d+Array$/.test(name)) return ArrayBuffer.isView;
    if (name === "Date") return (value) => value instanceof Date;
    if (type.isTypeReference() && /^(Readonly)?(Map|Set)$/.test(name)) {
      // A Set has one type argument, so `item` falls back to `key`. Its entries are pairs such as
      // ["a", "a"], which lets one test serve both kinds.
      const [key, item = key] = checker.getTypeArguments(type).map(checkOf);
      const kind = name.endsWith("Map") ? Map : Set;
      return (value) => value instanceof kind && [...value.entries()].every(([k, v]) => key!(k) && item!(v));
    }
    if (checker.isArrayLikeType(type)) {
      // For a tuple, this is the union of its element types. An empty array passes whatever the
      // item type.
      const item = checkOf(type.getNumberIndexType()!);
      return (value) => Array.isArray(value) && value.every(item);
    }
    return recordCheck(type);
  }

  function recordCheck(type: Type): Fits {
    const members = type.getProperties();
    // Keeps the order of `members`, so that `place` pairs each member with its check.
    const checks = checker.getTypeOfSymbol(members).map(checkOf);
    const index = type.getStringIndexType() ?? type.getNumberIndexType();
    const other = index && checkOf(index);
    // A missing member reads as undefined, so `{}` fails against `{ id: string }` but passes
    // against `{ id: string | undefined }`. `Object` lets members be read from primitives too.
    return (value) =>
      value != null &&
      members.every(({ name }, place) => checks[place]!(Object(value)[name])) &&
      (!other || Object.values(value).every(other));
  }

  return checkOf;
}
