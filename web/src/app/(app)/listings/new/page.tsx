export { NewOfferPage as default } from "#features/listings/new-offer/new-offer-page.tsx";
