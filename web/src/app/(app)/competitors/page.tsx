export { SellerTrackingRoute as default } from "#features/seller-tracking/overview/seller-tracking-page.tsx";
