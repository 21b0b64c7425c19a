export { ProductResearchPage as default } from "#features/research/product-research-page.tsx";
