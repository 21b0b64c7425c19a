export { SellersPage as default } from "#features/sellers/page/sellers-page.tsx";
