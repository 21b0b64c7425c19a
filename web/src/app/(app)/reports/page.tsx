/*
 * Makes the reports page the default export of its route.
 */
import { ReportsPage } from "#features/business/reports/reports-page.tsx";

export default ReportsPage;
