export { WorkflowsPage as default } from "#features/repricer/workflows/workflows-page.tsx";
