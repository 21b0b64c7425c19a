/*
 * Shows two ways to browse categories as tabs: Amazon's whole tree, or the categories of products
 * the workspace has researched. The query string decides the tab, the open category and the scope.
 * Clicks don't set state here; they push a new address, and the page renders again from it.
 */
import { useAppRouter, usePathname, useSearchParams } from "#core/page/router-hooks.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { ResearchedCategoriesView } from "../researched/researched-categories-view.tsx";
import { parseScope, researchedCategoriesLink } from "../researched/scope.ts";
import { CategoryTreeView } from "./category-tree-view.tsx";

/** All of the page's state is in the URL, and every step adds a history entry. */
export function SubcategoriesPage() {
  const searchParams = useSearchParams();
  const path = usePathname();
  const { push } = useAppRouter();
  const scope = parseScope(searchParams);
  // A scope value is enough to select the researched view, so a link that has one works without
  // `view`.
  const isResearched = searchParams.get("view") === "researched" || Object.values(scope).some(Boolean);
  // A missing `cat` becomes 0 and text such as "abc" becomes NaN. The check where it's passed on
  // turns NaN, infinite and negative values into 0, so `?cat=-4` opens the top of the tree.
  const categoryId = Number(searchParams.get("cat"));

  // Choosing the Amazon tab pushes the bare path. This drops both `cat` and the scope, so the tree
  // opens at the top.
  return (
    <Tabs
      value={isResearched ? "researched" : "amazon"}
      onValueChange={(view) => push(view === "researched" ? researchedCategoriesLink(path, {}) : path)}
      className="gap-0"
    >
      <PageHeader
        title="Subcategories"
        plane={null}
        description="Browse Amazon's category tree down to the most specific categories."
        about="Every category on Amazon, down to the most specific ones, with Keepa's product counts and a way into each one's best sellers, products and brands. The second view lists the categories of products your workspace has researched."
        tabs={
          <TabsList aria-label="Category views">
            <TabsTrigger value="amazon">All Amazon categories</TabsTrigger>
            <TabsTrigger value="researched">From products you've researched</TabsTrigger>
          </TabsList>
        }
      />
      <TabsContent value="amazon">
        <CategoryTreeView
          categoryId={Number.isFinite(categoryId) && categoryId > 0 ? categoryId : 0}
          onNavigate={(id) => push(id === 0 ? path : `${path}?cat=${id}`)}
        />
      </TabsContent>
      <TabsContent value="researched">
        <ResearchedCategoriesView
          scope={scope}
          onNavigate={(target) => push(researchedCategoriesLink(path, target))}
        />
      </TabsContent>
    </Tabs>
  );
}
