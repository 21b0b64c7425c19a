declare module "virtual:answer-shapes" {
  const shapes: import("#core/api/answer-shapes.ts").AnswerShapes;
  export default shapes;
}
