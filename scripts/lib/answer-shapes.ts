/*
 * Turns the TypeScript types of API responses into data that the page can import as a virtual
 * module. Loading the module starts the compiler, and `visit` walks through the operations:
 * `getPaths` works out the routes of a call, and `toShape` converts its response type. Object
 * types go into one shared list of records, and shapes refer to them by index, so that types can
 * be repeated or refer to themselves.
 */
import { globSync } from "node:fs";
import { join } from "node:path";
import type { CallExpression, Node } from "typescript/ast";
import * as is from "typescript/ast/is";
import { API, type Checker, SymbolFlags, type Type, TypeFlags } from "typescript/sync";
import type { Plugin } from "vite";
import type { RecordShape, ResponseShapes, Shape } from "#core/api/answer-shapes.ts";
import { PLANES, planePrefix } from "#core/api/plane.ts";

const API_FOLDER = join(import.meta.dirname, "../../web/src/core/api");
const MODULE = "virtual:answer-shapes";

/** Lets the page check responses while it runs, based on the TypeScript types of the records. */
export const answerShapes = (): Plugin => ({
  name: "answer-shapes",
  // By Rollup's convention, the `\0` prefix keeps other plugins from treating the id as a file.
  resolveId: (id) => (id === MODULE ? `\0${MODULE}` : undefined),
  load(id) {
    if (id !== `\0${MODULE}`) return undefined;
    // The generated module doesn't import these files, so Vite has to be told that the result
    // depends on them.
    for (const file of globSync(`${API_FOLDER}/{operations,records}/*.ts`)) this.addWatchFile(file);
    // The inner call produces JSON, and the outer one quotes it as a JavaScript string for the
    // page to parse.
    return `export default JSON.parse(${JSON.stringify(JSON.stringify(readResponseShapes()))});`;
  },
});

/**
 * Finds every `apiClient.verb<Response>(path)` in the operations, and gets its route and type from the
 * compiler.
 */
function readResponseShapes(): ResponseShapes {
  const files = globSync(`${API_FOLDER}/operations/*.ts`);
  // The checker needs the compiler, which is disposed when this function returns, so the types are
  // converted before that.
  using compiler = new API();
  const { options } = compiler.parseConfigFile(join(API_FOLDER, "../../../tsconfig.json"));
  const snapshot = compiler.createSnapshot({
    createPrograms: [{ rootFiles: files, compilerOptions: { ...options, types: [] } }],
  });
  const { program, checker } = snapshot.getProjects()[0]!;
  const { toShape, records } = createShapeReader(checker);
  const shapesByRoute = new Map<string, Shape[]>();

  function visit(node: Node): void {
    const method = is.isCallExpression(node) && getHttpMethod(node);
    if (method) {
      const responseType = node.typeArguments?.[0];
      const shape = responseType ? toShape(checker.getTypeFromTypeNode(responseType)) : "anything";
      const paths = getPaths(node.arguments[0]!, checker);
      if (responseType && paths.length === 0)
        throw new Error(`Write the path as a literal, or the response can't be checked: ${node.getText()}`);
      for (const path of paths) {
        const route = `${method} ${path.replace(/\?.*/, "")}`;
        shapesByRoute.set(route, [...(shapesByRoute.get(route) ?? []), shape]);
      }
    }
    node.forEachChild(visit);
  }
  for (const file of files.toSorted()) visit(program.getSourceFile(file)!);

  const countParameters = (route: string) => route.split("*").length;
  const routes = [...shapesByRoute].sort(([a], [b]) => countParameters(a) - countParameters(b));
  return {
    routes: Object.fromEntries(routes.map(([route, shapes]) => [route, toUnionShape(shapes)])),
    records,
  };
}

const getHttpMethod = ({ expression }: CallExpression) =>
  /^apiClient\.(get|post|put|patch|delete)$/
    .exec(expression.getText().replace(/\s/g, ""))?.[1]
    ?.toUpperCase();

/**
 * Returns the paths that an expression can evaluate to, with "*" for the variable parts. Returns an empty
 * list if the paths are only known when the page runs.
 */
function getPaths(node: Node, checker: Checker): string[] {
  const joinPaths = (starts: string[], end: Node) =>
    starts.flatMap((start) => getPaths(end, checker).map((path) => start + path));

  if (is.isTemplateExpression(node)) {
    const literals = [node.head, ...node.templateSpans.map((span) => span.literal)];
    return [literals.map(({ text }) => text).join("*")];
  }
  if (is.isTaggedTemplateExpression(node)) {
    const dependsOnPlane = node.tag.getText().startsWith("pathForPlane(");
    return joinPaths(dependsOnPlane ? PLANES.map(planePrefix) : [""], node.template);
  }
  if (is.isPropertyAccessExpression(node) && is.isTaggedTemplateExpression(node.expression))
    return getPaths(node.expression, checker);
  if (is.isBinaryExpression(node)) return joinPaths(getPaths(node.left, checker), node.right);
  // A union such as `"/a" | "/b"` gives both paths, but a single member that isn't a string
  // literal makes the list empty.
  const type = checker.getTypeAtLocation(node);
  const texts = type.isUnionType() ? type.getTypes() : [type];
  return texts.every((text) => text.isStringLiteralType()) ? texts.map(({ value }) => value) : [];
}

function toUnionShape(choices: Shape[]): Shape {
  // Shapes are the same if their JSON is. `true | false | null` arrives as boolean, boolean and
  // null, and leaves as `oneOf` with boolean and null.
  const distinct = [...new Map(choices.map((shape) => [JSON.stringify(shape), shape])).values()];
  return distinct.length === 1 ? distinct[0]! : { oneOf: distinct };
}

const PLAIN_TYPES: [TypeFlags, Shape][] = [
  [TypeFlags.Any | TypeFlags.Unknown, "anything"],
  [TypeFlags.Null, "null"],
  [TypeFlags.Undefined | TypeFlags.Void | TypeFlags.Never, "absent"],
  [TypeFlags.StringLike, "string"],
  [TypeFlags.NumberLike, "number"],
  [TypeFlags.BooleanLike, "boolean"],
];

function createShapeReader(checker: Checker) {
  const records: RecordShape[] = [];
  const indexByType = new Map<Type["id"], number>();

  function toShape(type: Type): Shape {
    // Check this first: an error type also has the `Any` flag, and would pass as "anything".
    if (type.isErrorType()) throw new Error("The type of a response refers to something that doesn't exist.");
    const plainType = PLAIN_TYPES.find(([flags]) => type.flags & flags);
    if (plainType) return plainType[1];
    if (type.isUnionType()) return toUnionShape(type.getTypes().map(toShape));
    // Treat types such as `string & {}` as strings. They're used to allow any other string in a union of
    // literals.
    if (type.isIntersectionType() && type.getTypes().some(({ flags }) => flags & TypeFlags.StringLike))
      return "string";
    return indexByType.get(type.id) ?? (checker.isArrayLikeType(type) ? toListShape(type) : addRecord(type));
  }

  function toListShape(type: Type): Shape {
    // For the tuple `[string, number]`, the index type is the union of both, and `first` keeps the
    // shape at each position. Arrays have no properties with numeric names.
    const list = toShape(type.getNumberIndexType()!);
    const tupleMembers = type.getProperties().filter(({ name }) => /^\d+$/.test(name));
    return tupleMembers.length > 0
      ? { list, first: checker.getTypeOfSymbol(tupleMembers).map(toShape) }
      : { list };
  }

  function addRecord(type: Type): Shape {
    // Add the record before reading its members, because they may refer to it.
    const record: RecordShape = { members: {} };
    const recordIndex = records.push(record) - 1;
    // If the first record has a member that lists the same type, the lookup in `toShape` finds
    // index 0, and the member becomes `{ list: 0 }`.
    indexByType.set(type.id, recordIndex);

    const members = type.getProperties();
    for (const [index, member] of checker.getTypeOfSymbol(members).entries()) {
      record.members[members[index]!.name] = toShape(member);
    }
    const values = type.getStringIndexType() ?? type.getNumberIndexType();
    if (values) record.values = toShape(values);
    // This is also true without any members, as in `Record<string, number>`, which only has
    // `values`.
    if (members.every(({ flags }) => flags & SymbolFlags.Optional)) record.canBeEmpty = true;
    return recordIndex;
  }

  return { toShape, records };
}
