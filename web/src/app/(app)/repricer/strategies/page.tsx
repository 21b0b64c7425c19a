export { StrategiesPage as default } from "#features/repricer/strategies/strategies-page.tsx";
