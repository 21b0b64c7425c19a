/*
 * Serves the home page; the build finds its "home" file by this path.
 */
import { HomePage } from "#features/business/home/home-page.tsx";

export default HomePage;
