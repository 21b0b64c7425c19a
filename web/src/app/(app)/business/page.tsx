/*
 * Makes the business redirect the default export of its route.
 */
import { BusinessRedirectPage } from "#features/business/analytics/business-redirect-page.tsx";

export default BusinessRedirectPage;
