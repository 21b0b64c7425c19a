export { MarketAnalysisPage as default } from "#features/market/analysis/market-analysis-page.tsx";
