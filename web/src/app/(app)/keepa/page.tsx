export { ProductFinderPage as default } from "#features/keepa/explorer/product-finder-page.tsx";
