export { BrandRoute as default } from "#features/brands/brand-page/brand-page.tsx";
