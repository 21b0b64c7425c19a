export { ProductComparisonPage as default } from "#features/research/compare/product-comparison-page.tsx";
