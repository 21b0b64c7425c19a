/*
 * Makes the product search page the default export of its route.
 */
import { ProductResearchPage } from "#features/research/search/product-research-page.tsx";

export default ProductResearchPage;
