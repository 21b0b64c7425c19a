/*
 * Makes the profit analytics page the default export of its route.
 */
import { ProfitAnalyticsPage } from "#features/business/analytics/profit-analytics-page.tsx";

export default ProfitAnalyticsPage;
