export { RepricerListingsPage as default } from "#features/repricer/listings/listings-page.tsx";
