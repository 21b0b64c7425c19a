export { SellerComparisonPage as default } from "#features/sellers/compare/seller-comparison-page.tsx";
