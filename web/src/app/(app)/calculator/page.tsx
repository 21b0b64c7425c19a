/*
 * Makes the profit calculator the default export of its route.
 */
import { ProfitCalculatorPage } from "#features/profit/calculator/profit-calculator-page.tsx";

export default ProfitCalculatorPage;
