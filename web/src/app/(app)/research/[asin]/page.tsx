export { ProductPage as default } from "#features/research/product/product-page.tsx";
