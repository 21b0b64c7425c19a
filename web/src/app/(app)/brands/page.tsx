export { BrandsRoute as default } from "#features/brands/brands-page/brands-page.tsx";
