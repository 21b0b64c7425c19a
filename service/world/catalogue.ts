/*
 * Turns a compact text table into the typed list of categories and product kinds that the brand
 * lists and the category tree are built from. The work happens once, when the module loads: each
 * template string passes through `createCategory`, which cuts it into rows, and `parseKind` turns
 * each row into one object. The helpers and the destination list therefore have to stand above
 * `CATEGORIES`. Position in that list matters too, because brands are dealt out by category index
 * and by the number of categories, so adding or moving a category reassigns brands. Lookups there
 * use `indexOf`, so pass these same objects around, not copies.
 */
import type { Shape } from "./picture.ts";

/** A kind of product. The titles, sizes, prices and weights of its products are generated from this. */
export interface ProductKind {
  /**
   * Acts as a grouping key: rows of one category with exactly the same text here share one node in
   * the category tree, even if they aren't next to each other. The two "Cookware" rows give one
   * node with two children, while "Bedding" has a single row, so its products belong to the
   * subcategory node itself. The text also goes into the hash behind the node's ID, so a changed
   * spelling gives a different node.
   */
  subcategory: string;
  /**
   * Written as it should read for one product, since the tree makes the plural itself when a
   * subcategory has several kinds. "Cast Iron Skillet" becomes "Cast Iron Skillets", while "Glass
   * Food Containers" and "Raw Honey" stay as they are, because an ending of "s", "Coffee" or
   * "Honey" blocks the extra letter. In those subcategories, a new name also changes the ID of the
   * kind's node.
   */
  name: string;
  /**
   * Comes from plain text through a type cast, so the compiler can't notice a misspelled shape in
   * the table. Check a new row's value against `Shape` by hand.
   */
  shape: Shape;
  /** The lowest and highest price, in US dollars. */
  price: readonly [number, number];
  /** The lowest and highest weight including packaging, in pounds. */
  weight: readonly [number, number];
  /** Words that distinguish its variants. */
  variants: readonly string[];
  /**
   * Kept in the order of the table, and without any effect on the category tree, which branches on
   * variants only. A size may contain a hyphen or a slash, as in "2-4 Players" or "1/4 Inch",
   * because only the price and weight cells are split at hyphens. It can't contain a semicolon or
   * a vertical bar, which separate cells and items.
   */
  sizes: readonly string[];
  /** Whether the small world includes this kind too. */
  isStaple: boolean;
  /** Sold in several colors. */
  isColored: boolean;
  /** Also sold used. */
  isResold: boolean;
  /** Some of its products are dangerous goods. */
  isFluid: boolean;
}

/** A top-level category. */
export interface Category {
  /**
   * Has to be unique, because the top-level node takes it over and `CATEGORY_NODES` is keyed by
   * it: with a duplicate, the later node would replace the earlier one. Lower nodes get IDs of
   * 20,000,000,000 plus a hash, so values here stay below that; the largest is 11260432011. That
   * is more than 32 bits hold, so bitwise operators would cut it off. The ID is also part of the
   * hash for each direct child, so changing it gives new IDs to the whole branch.
   */
  id: number;
  /**
   * Passed as its own argument instead of being read from a row, so separators need no care here.
   * Children are hashed from their parent's ID and not from this name, so renaming a category
   * leaves the IDs and sizes below it unchanged.
   */
  name: string;
  /** Amazon's share of the sale price. */
  referralRate: number;
  /** The number of products in the category's best-seller list. */
  size: number;
  /**
   * One entry per row, in table order, which is also the order of the nodes in the tree.
   * Reordering rows keeps IDs and sizes, but adding some can change both. A parent's size is
   * shared by sibling count: "Toys & Games" has 1,300,000 products and 5 subcategories, so each
   * gets between 0.2 / 5 and 0.79 / 5 of them, about 52,000 to 205,400. A sixth subcategory would
   * shrink the others. A second row in a subcategory that had one turns its leaf into a parent.
   */
  kinds: readonly ProductKind[];
}

/** Reads a line with these cells: subcategory; name; shape; price; weight; variants; sizes; traits. */
function parseKind(line: string): ProductKind {
  // Cells are recognized by position alone, so a skipped cell shifts all later ones. The defaults
  // apply only if a cell is missing at the end of the row; an empty cell stays an empty string. A
  // row that ends in a semicolon, such as the one for "Plush Animal", has an empty eighth cell and
  // so no traits. Trimming removes the row's indentation and the space after each semicolon, but
  // not spaces around a vertical bar, so write the bars without any.
  const [subcategory = "", name = "", shape, price, weight, variants = "", sizes = "", traits = ""] = line
    .split(";")
    .map((cell) => cell.trim());
  // "1.6-4" becomes [1.6, 4]. The cast only promises two numbers and doesn't check them: "18"
  // alone would give [18] with no upper bound, a missing or empty cell gives [0], and a currency
  // sign or unit gives NaN. The hyphen is always a separator, so a negative number can't be
  // written. The lower bound has to come first, since nothing sorts the pair.
  const parseRange = (cell = "") => cell.split("-").map(Number) as [number, number];
  // Traits are found as substrings, so their order and separator don't matter: "staple colors
  // used" sets three flags and leaves `isFluid` false. A new trait word mustn't contain an
  // existing one, or it would set that flag as well; "unused" would count as "used". Splitting an
  // empty cell gives a list with one empty string, not an empty list, so `variants` and `sizes`
  // have at least one item.
  return {
    subcategory,
    name,
    shape: shape as Shape,
    price: parseRange(price),
    weight: parseRange(weight),
    variants: variants.split("|"),
    sizes: sizes.split("|"),
    isStaple: traits.includes("staple"),
    isColored: traits.includes("colors"),
    isResold: traits.includes("used"),
    isFluid: traits.includes("fluid"),
  };
}

/**
 * The trim matters because each table starts with a line break after the opening backtick. Without
 * it, the first row would be blank and would become a kind with an empty name and prices of [0]. A
 * blank line in the middle of a table isn't removed and would have that effect. `referralRate` is
 * a fraction, not a percentage: 0.15 on a sale of $100 is $15.
 */
const createCategory = (
  id: number,
  name: string,
  referralRate: number,
  size: number,
  kinds: string,
): Category => ({
  id,
  name,
  referralRate,
  size,
  kinds: kinds.trim().split("\n").map(parseKind),
});

/**
 * Becomes "Alaska|Albania|Amsterdam" and so on, ready to fill the variants cell of the "Travel
 * Guide" row. The line breaks have to go, because `createCategory` would otherwise cut that row
 * apart at each of them. Spaces become separators too, so a destination has to be a single word:
 * "New Zealand" would turn into two. With more than 10 variants, this kind gets a category for
 * each destination, directly below "Travel", so a repeated name would add two nodes with the same
 * ID.
 */
const DESTINATIONS =
  `Alaska Albania Amsterdam Argentina Arizona Athens Australia Austria Bali Bangkok Barcelona Belgium
Belize Berlin Bhutan Bolivia Boston Botswana Brazil Budapest Bulgaria California Cambodia Canada
Chicago Chile China Colombia Colorado Copenhagen Crete Croatia Cuba Cyprus Denmark Dubai Dublin
Ecuador Edinburgh Egypt England Estonia Ethiopia Fiji Finland Florence Florida France Germany Ghana
Greece Guatemala Hawaii Hungary Iceland India Indonesia Ireland Istanbul Italy Jamaica Japan Jordan
Kenya Kyoto Laos Latvia Lisbon London Madagascar Madrid Maine Malaysia Malta Mexico Mongolia Montana
Morocco Namibia Nepal Norway Oman Oregon Panama Paris Peru Poland Portugal Prague Quebec Romania
Rome Scotland Seoul Sicily Singapore Slovenia Spain Sweden Switzerland Taiwan Tanzania Texas
Thailand Tokyo Utah Venice Vienna Vietnam Wales`.replace(/\s+/g, "|");

// biome-ignore format: a table
export const CATEGORIES: readonly Category[] = [
  createCategory(1055398, "Home & Kitchen", 0.15, 4_200_000, `
    Cookware; Cast Iron Skillet; pan; 18-62; 3-8; Pre-Seasoned|Enameled|Dual-Handle; 8 Inch|10.25 Inch|12 Inch; staple used
    Cookware; Nonstick Saucepan; pan; 19-58; 1.6-4; with Glass Lid|Ceramic|Hard-Anodized; 1.5 Quart|2 Quart|3 Quart; staple colors used
    Storage & Organization; Glass Food Containers; box; 16-48; 3-9; Leakproof|Bamboo-Lid|Snap-Lock; Set of 5|Set of 8|Set of 12; staple colors
    Storage & Organization; Drawer Organizer; box; 9-34; 0.6-2.6; Expandable|Bamboo|Mesh; 3 Compartments|5 Compartments|8 Compartments; staple colors
    Drinkware; Insulated Travel Mug; mug; 14-39; 0.7-1.3; Stainless Steel|Spill-Proof|Ceramic-Lined; 12 oz|16 oz|20 oz; staple colors used
    Drinkware; Stoneware Mug Set; mug; 17-44; 2.4-5; Reactive Glaze|Speckled|Matte; Set of 2|Set of 4|Set of 6; staple colors
    Chef's Knives; Chef's Knife; tool; 19-119; 0.5-1.4; Forged|Damascus|with Sheath; 6 Inch|8 Inch|10 Inch; used
    Bedding; Cotton Sheet Set; box; 24-89; 2.4-5.5; Percale|Sateen|Washed; Twin|Queen|King; colors
    Bath; Bath Towel Set; roll; 19-64; 2-6; Waffle|Plush|Quick-Dry; Set of 2|Set of 4|Set of 6; colors
    Coffee & Tea; Gooseneck Kettle; mug; 26-84; 1.6-3.4; Electric|Stovetop|with Thermometer; 0.8 L|1 L|1.2 L; colors used`),
  createCategory(165793011, "Toys & Games", 0.15, 1_300_000, `
    Building Toys; Wooden Building Blocks; blocks; 14-55; 1.5-6; Natural|Rainbow|Castle; 50 Pieces|75 Pieces|120 Pieces; staple used
    Building Toys; Magnetic Tiles; blocks; 19-69; 1.2-5; Clear Colors|Marble Run|Pastel; 32 Pieces|60 Pieces|100 Pieces; staple used
    Puzzles; Jigsaw Puzzle; box; 11-28; 1-2.2; Lighthouse at Dawn|Market Street|Botanical Garden; 500 Pieces|1000 Pieces|2000 Pieces; staple used
    Board Games; Family Strategy Game; box; 16-52; 1.4-3.8; Harbor Traders|Orchard Rush|Night Express; 2-4 Players|2-5 Players|3-6 Players; staple used
    Stuffed Animals; Plush Animal; ball; 11-34; 0.4-1.8; Otter|Red Panda|Sleepy Fox; 8 Inch|12 Inch|18 Inch;
    Learning Toys; Science Kit; box; 15-48; 1-3.6; Crystal|Volcano|Circuit; 12 Experiments|30 Experiments|60 Experiments; used`),
  createCategory(3760901, "Health & Household", 0.15, 1_900_000, `
    Vitamins; Vitamin D3 Gummies; jar; 9-27; 0.4-1.2; Berry|Citrus|Sugar-Free; 60 Count|90 Count|180 Count; staple
    Vitamins; Magnesium Capsules; jar; 11-32; 0.3-0.8; Glycinate|Complex|High Absorption; 90 Count|120 Count|240 Count; staple
    Household Supplies; Laundry Detergent Sheets; box; 10-29; 0.4-1.1; Fresh Linen|Unscented|Lavender; 32 Loads|64 Loads|120 Loads; staple
    Household Supplies; All-Purpose Cleaner; bottle; 8-26; 1.8-5; Lemon|Eucalyptus|Concentrate; 16 oz|28 oz|Pack of 3; staple fluid
    Oral Care; Water Flosser; bottle; 22-69; 0.7-1.9; Cordless|Countertop|Travel; 4 Tips|6 Tips|8 Tips; colors
    First Aid; First Aid Kit; box; 11-44; 0.6-3; Home|Car|Trail; 80 Pieces|160 Pieces|300 Pieces;`),
  createCategory(3760911, "Beauty & Personal Care", 0.15, 1_600_000, `
    Skin Care; Daily Facial Moisturizer; jar; 11-42; 0.2-0.7; SPF 30|Fragrance-Free|Night Repair; 1.7 oz|3 oz|4 oz; staple
    Skin Care; Vitamin C Serum; bottle; 12-38; 0.2-0.4; with Hyaluronic Acid|15%|Brightening; 1 oz|2 oz|Pack of 2; staple fluid
    Hair Care; Repair Shampoo; bottle; 9-31; 0.8-2.4; Argan Oil|Sulfate-Free|Color-Safe; 12 oz|16 oz|33 oz; staple fluid
    Bath & Body; Body Lotion; bottle; 8-27; 0.7-2.2; Shea|Oat Milk|Unscented; 8 oz|16 oz|32 oz;
    Fragrance; Eau de Parfum; bottle; 24-96; 0.4-1; Vetiver|Neroli|Amber; 1 oz|1.7 oz|3.4 oz; fluid
    Styling Tools; Hair Dryer; tool; 27-110; 1.2-2.6; Ionic|Foldable|with Diffuser; 1200 W|1600 W|1875 W; colors used`),
  createCategory(1064954, "Office Products", 0.15, 900_000, `
    Writing Supplies; Gel Pens; pens; 7-24; 0.3-0.9; Fine Point|Quick-Dry|Retractable; 12 Count|24 Count|36 Count; staple colors
    Writing Supplies; Dotted Notebook; book; 9-26; 0.6-1.4; Hardcover|Softcover|Linen; A5|B5|Pack of 3; staple colors
    Desk Accessories; Monitor Stand; box; 21-64; 3.5-9; Bamboo|with Drawer|Steel; 16 Inch|20 Inch|42 Inch; staple colors used
    Filing; Expanding File Folder; book; 9-24; 0.5-1.5; Zippered|Upright|with Labels; 7 Pockets|13 Pockets|25 Pockets; colors
    Office Electronics; Label Maker; box; 21-79; 0.5-2; Handheld|Wireless|Desktop; 1 Tape|3 Tapes|6 Tapes; colors used`),
  createCategory(2619533011, "Pet Supplies", 0.15, 800_000, `
    Dogs; Dog Chew Toy; ball; 8-24; 0.4-1.3; Natural Rubber|Peanut Butter|Treat-Dispensing; Small|Medium|Large; staple
    Dogs; Salmon Dog Treats; bag; 9-33; 0.5-2.3; Grain-Free|Soft-Baked|Freeze-Dried; 6 oz|12 oz|24 oz; staple
    Cats; Cat Water Fountain; bowl; 22-54; 1.8-3.4; Stainless Steel|Ultra Quiet|Ceramic; 67 oz|84 oz|108 oz; staple colors used
    Fish & Aquatics; Aquarium Heater; roll; 13-42; 0.4-1.3; Adjustable|Submersible|with Display; 50 W|100 W|300 W;
    Birds; Window Bird Feeder; bowl; 13-39; 0.7-2.2; Clear|Cedar|with Roof; Small|Medium|Large;`),
  createCategory(3375251, "Sports & Outdoors", 0.15, 2_100_000, `
    Fitness; Resistance Bands; bands; 11-36; 0.5-2.2; Fabric|Latex|with Door Anchor; Set of 3|Set of 5|Set of 11; staple colors
    Fitness; Yoga Mat; roll; 18-72; 1.9-5.5; Non-Slip|Cork|Extra Thick; 1/4 Inch|1/3 Inch|1/2 Inch; staple colors used
    Hydration; Insulated Water Bottle; bottle; 16-44; 0.8-1.8; Wide Mouth|Straw Lid|Powder-Coated; 18 oz|24 oz|40 oz; staple colors used
    Camping & Hiking; Camping Hammock; bag; 19-62; 1-2.8; Ripstop|with Straps|with Bug Net; Single|Double|Extra Long; colors used
    Cycling; Bike Light Set; lamp; 13-54; 0.3-0.9; Rechargeable|Waterproof|Clip-On; 300 Lumens|800 Lumens|1500 Lumens; used`),
  createCategory(228013, "Tools & Home Improvement", 0.15, 1_700_000, `
    Hand Tools; Precision Screwdriver Set; tool; 13-45; 0.7-2.2; Magnetic|Ratcheting|with Case; 24 Pieces|40 Pieces|60 Pieces; staple colors used
    Lighting; Motion Sensor Night Light; lamp; 12-34; 0.3-1.1; Warm White|Rechargeable|Dimmable; Pack of 2|Pack of 4|Pack of 6; staple colors
    Lighting; LED Desk Lamp; lamp; 22-68; 1.7-4.1; with USB Port|Swing Arm|Eye-Caring; 8 W|10 W|12 W; staple colors used
    Power Tools; Cordless Drill; tool; 38-139; 2.8-6.5; Brushless|Compact|with Bit Set; 12 V|18 V|20 V; used
    Hardware; Cabinet Pulls; pens; 14-52; 0.9-4; Brushed Brass|Matte Steel|Oak; Pack of 5|Pack of 10|Pack of 25;`),
  createCategory(16310101, "Grocery & Gourmet Food", 0.15, 700_000, `
    Coffee; Whole Bean Coffee; bag; 12-38; 0.8-2.4; Dark Roast|Medium Roast|Decaf; 12 oz|1 lb|2 lb; staple
    Snacks; Roasted Almonds; bag; 9-31; 0.9-3; Sea Salt|Smoked|Honey; 1 lb|1.5 lb|Pack of 12; staple
    Snacks; Raw Honey; jar; 11-36; 1.1-3.8; Wildflower|Clover|Orange Blossom; 12 oz|24 oz|40 oz; staple
    Tea; Loose Leaf Tea; bag; 9-29; 0.3-1.1; Earl Grey|Sencha|Rooibos; 4 oz|8 oz|1 lb;
    Pantry Staples; Olive Oil; bottle; 13-44; 1.6-5; Extra Virgin|Cold-Pressed|Garlic; 17 oz|25 oz|51 oz;`),
  createCategory(165796011, "Baby Products", 0.08, 500_000, `
    Feeding; Silicone Bib Set; bowl; 9-25; 0.4-0.9; Waterproof|with Pocket|Neutral Tones; Pack of 2|Pack of 3|Pack of 4; staple colors
    Feeding; Toddler Snack Cup; mug; 8-22; 0.3-0.8; Spill-Proof|Foldable|with Handles; Pack of 1|Pack of 2|Pack of 3; staple colors
    Nursery; Sound Machine; lamp; 17-54; 0.4-1.4; Portable|with Night Light|with Timer; 12 Sounds|24 Sounds|36 Sounds; colors used
    Diapering; Diaper Backpack; bag; 27-79; 1.4-2.8; Quilted|Waterproof|with Changing Mat; 18 L|24 L|30 L; colors used
    Safety; Cabinet Locks; blocks; 9-28; 0.3-1.3; Magnetic|Adhesive|Sliding; Pack of 4|Pack of 8|Pack of 16;`),
  createCategory(172282, "Electronics", 0.08, 1_100_000, `
    Audio; Wireless Earbuds; box; 19-89; 0.2-0.5; Noise-Cancelling|Sport|Open-Ear; 24 Hours|36 Hours|60 Hours; staple colors used
    Audio; Portable Speaker; roll; 24-119; 0.7-2.8; Waterproof|Stereo|Compact; 10 W|20 W|40 W; staple colors used
    Computer Accessories; Mechanical Keyboard; box; 34-129; 1.4-2.9; Wireless|Low-Profile|Hot-Swap; 61 Keys|87 Keys|104 Keys; colors used
    Camera & Photo; Travel Tripod; tool; 24-119; 1.2-3.6; Aluminum|Carbon|with Ball Head; 50 Inch|62 Inch|72 Inch; used
    Smart Home; Smart Plug; blocks; 11-39; 0.2-1; Mini|Outdoor|with Energy Meter; Pack of 1|Pack of 2|Pack of 4; used`),
  createCategory(2335752011, "Cell Phones & Accessories", 0.15, 2_400_000, `
    Chargers; USB-C Wall Charger; box; 11-42; 0.2-0.6; Foldable|Dual-Port|Slim; 20 W|45 W|65 W; staple colors used
    Cases; Phone Case; book; 10-36; 0.1-0.3; Silicone|Rugged|with Kickstand; 6.1 Inch|6.3 Inch|6.7 Inch; colors
    Power Banks; Power Bank; box; 17-69; 0.4-1.3; Slim|Magnetic|with Cable; 5000 mAh|10000 mAh|20000 mAh; colors used
    Mounts; Car Phone Mount; lamp; 11-34; 0.3-0.8; Vent|Dashboard|Cup Holder; Pack of 1|Pack of 2|Pack of 3;`),
  createCategory(15684181, "Automotive", 0.12, 3_100_000, `
    Car Care; Ceramic Spray Wax; bottle; 11-34; 1-2.6; Quick-Dry|High Gloss|with Towel; 12 oz|16 oz|32 oz; staple fluid
    Interior Accessories; Trunk Organizer; box; 17-54; 1.8-5; Collapsible|Insulated|with Lid; 2 Sections|3 Sections|4 Sections; colors
    Tools & Equipment; Tire Inflator; tool; 26-79; 1.1-3; Cordless|Digital|with Light; 100 PSI|150 PSI|160 PSI; used
    Replacement Parts; Wiper Blades; pens; 13-38; 0.6-1.3; All-Season|Silicone|Winter; 18 Inch|22 Inch|26 Inch;`),
  createCategory(2972638011, "Patio, Lawn & Garden", 0.15, 1_400_000, `
    Gardening; Pruning Shears; tool; 12-39; 0.5-1.2; Bypass|Ratchet|Titanium; 6.5 Inch|8 Inch|9 Inch; staple colors used
    Gardening; Self-Watering Planter; bowl; 14-58; 1-7; Ribbed|Hanging|Round; 6 Inch|10 Inch|14 Inch; staple colors
    Outdoor Lighting; Solar Path Lights; lamp; 19-64; 1.8-6; Warm White|Glass|Flickering; Pack of 4|Pack of 8|Pack of 12; used
    Grilling; Meat Thermometer; tool; 12-69; 0.2-1; Instant-Read|Wireless|Folding; 1 Probe|2 Probes|4 Probes; colors used
    Watering; Garden Hose; bands; 21-69; 2-7; Expandable|Kink-Free|with Nozzle; 25 ft|50 ft|100 ft; colors`),
  createCategory(2617941011, "Arts, Crafts & Sewing", 0.15, 1_000_000, `
    Painting & Drawing; Acrylic Paint Markers; pens; 9-38; 0.4-1.6; Dual-Tip|Metallic|Extra Fine; 12 Count|24 Count|48 Count; staple
    Knitting & Crochet; Merino Yarn; ball; 11-42; 0.3-1.5; Worsted|Chunky|Sock; 2 Skeins|4 Skeins|6 Skeins; colors
    Sewing; Fabric Scissors; tool; 10-34; 0.3-0.9; Forged|Left-Handed|Spring-Loaded; 8 Inch|9 Inch|10 Inch; used
    Beading; Clay Bead Kit; blocks; 9-29; 0.6-2; Pastel|Letter|Seaside; 3000 Pieces|6000 Pieces|9000 Pieces;`),
  createCategory(16310091, "Industrial & Scientific", 0.12, 1_800_000, `
    Packing Supplies; Packing Tape; roll; 12-46; 1.4-9; Heavy-Duty|Low-Noise|with Dispenser; Pack of 3|Pack of 6|Pack of 12; staple
    Safety Supplies; Nitrile Gloves; box; 10-49; 0.9-6; Powder-Free|Textured|Heavy-Duty; 100 Count|200 Count|500 Count; colors
    Test & Measure; Digital Caliper; tool; 14-58; 0.4-1.2; Stainless Steel|Splash-Proof|with Case; 4 Inch|6 Inch|12 Inch; used
    3D Printing; PLA Filament; roll; 15-46; 1.4-5; Matte|Silk|High-Speed; 0.5 kg|1 kg|2 kg; colors`),
  createCategory(11091801, "Musical Instruments", 0.15, 400_000, `
    Guitar Accessories; Guitar Strap; bands; 10-44; 0.3-0.8; Woven|Padded|Leather; 2 Inch|2.5 Inch|3 Inch; staple colors used
    Microphones; Condenser Microphone; lamp; 29-129; 1-3.4; USB|XLR|with Boom Arm; 14 mm|16 mm|25 mm; used
    Drums & Percussion; Drum Practice Pad; bowl; 15-49; 1.2-4; Double-Sided|Quiet|with Sticks; 6 Inch|8 Inch|12 Inch; colors used
    Keyboard Accessories; Sustain Pedal; box; 13-44; 0.8-2; Piano-Style|Compact|Half-Damper; 5 ft|6 ft|10 ft; used`),
  createCategory(7141123011, "Clothing, Shoes & Jewelry", 0.17, 9_000_000, `
    Bags; Canvas Tote; bag; 14-52; 0.5-1.6; Zippered|Waxed|with Pockets; Small|Medium|Large; staple colors
    Socks; Wool Hiking Socks; bands; 13-39; 0.3-1; Cushioned|Lightweight|Ankle; 2 Pairs|3 Pairs|6 Pairs; colors
    Hats; Knit Beanie; bowl; 11-32; 0.2-0.4; Ribbed|Fleece-Lined|Slouchy; Small|Medium|Large; colors
    Travel Gear; Packing Cubes; blocks; 15-46; 0.6-1.8; Compression|Mesh|Ultralight; Set of 4|Set of 6|Set of 8; colors`),
  createCategory(2619525011, "Appliances", 0.15, 200_000, `
    Filters; Refrigerator Water Filter; roll; 16-64; 0.6-2.4; Carbon Block|Quick-Change|Long-Life; Pack of 1|Pack of 2|Pack of 3; staple
    Ice Makers; Countertop Ice Maker; box; 79-229; 14-19; Nugget|Self-Cleaning|Compact; 26 lb|33 lb|44 lb; colors used
    Laundry Parts; Dryer Vent Kit; roll; 13-39; 0.8-3; Flexible|Magnetic|with Clamps; 4 ft|8 ft|12 ft;
    Range Parts; Burner Drip Pans; pan; 12-32; 0.9-2.4; Chrome|Porcelain|Nonstick; Set of 2|Set of 4|Set of 8;`),
  createCategory(468642, "Video Games", 0.15, 250_000, `
    Controller Accessories; Controller Charging Dock; box; 14-36; 0.4-1.1; Magnetic|Upright|with Lights; 1 Slot|2 Slots|4 Slots; staple colors used
    Headsets; Gaming Headset; bands; 24-109; 0.7-1.6; Wireless|Surround|Lightweight; 40 mm|50 mm|53 mm; colors used
    Cases & Storage; Console Carrying Case; bag; 13-42; 0.4-1.8; Hard-Shell|Slim|with Stand; 10 Games|20 Games|32 Games; colors used
    Controllers; Wireless Gamepad; box; 22-69; 0.5-1; Retro|Pro|with Back Buttons; 15 Hours|25 Hours|40 Hours; colors used`),
  createCategory(11260432011, "Handmade Products", 0.15, 600_000, `
    Candles; Soy Candle; jar; 13-38; 0.6-1.9; Cedar|Fig Leaf|Sea Air; 4 oz|8 oz|14 oz; staple
    Jewelry; Pendant Necklace; bands; 19-74; 0.1-0.2; Sea Glass|Hammered Silver|Birth Flower; 16 Inch|18 Inch|20 Inch;
    Kitchen & Dining; Serving Board; pan; 27-89; 1.4-4.5; Walnut|Olive Wood|Maple; 12 Inch|16 Inch|20 Inch;
    Stationery; Leather Journal; book; 21-58; 0.6-1.6; Refillable|Wrap-Tie|Deckle-Edge; A6|A5|B5; colors`),
  createCategory(283155, "Books", 0.15, 12_000_000, `
    Travel; Travel Guide; book; 12-32; 0.5-1.6; ${DESTINATIONS}; Pocket Edition|Paperback|Illustrated Edition; staple used
    Cookbooks; Cookbook; book; 14-38; 1.2-3.4; Weeknight|Sourdough|One-Pot|Garden; Paperback|Spiral-Bound|Hardcover; used
    Children's Books; Picture Book; book; 8-21; 0.5-1.2; Bedtime|Dinosaur|Ocean|Counting; Board Book|Paperback|Hardcover; used
    Textbooks; Textbook; book; 38-149; 2.4-5.5; Statistics|Organic Chemistry|Anatomy|Microeconomics; 3rd Edition|5th Edition|8th Edition; used
    Science & Nature; Field Guide; book; 13-34; 0.6-1.8; Songbird|Mushroom|Night Sky|Wildflower; Pocket Edition|Paperback|Hardcover; used`),
];
