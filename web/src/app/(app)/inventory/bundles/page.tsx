export { BundlesPage as default } from "#features/inventory/bundles/bundles-page.tsx";
