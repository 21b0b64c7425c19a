export { SubcategoriesPage as default } from "#features/market/categories/subcategories-page.tsx";
