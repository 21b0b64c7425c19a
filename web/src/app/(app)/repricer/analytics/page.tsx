export { RepricerAnalyticsPage as default } from "#features/repricer/analytics/analytics-page.tsx";
