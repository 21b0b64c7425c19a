/**
 * Types a virtual module's default export. A top-level import would turn this declaration into an
 * augmentation.
 */
declare module "virtual:answer-shapes" {
  const shapes: import("#core/api/answer-shapes.ts").ResponseShapes;
  export default shapes;
}
