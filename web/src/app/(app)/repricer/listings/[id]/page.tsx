export { RepricerListingPage as default } from "#features/repricer/listing/listing-page.tsx";
