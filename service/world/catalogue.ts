import type { Shape } from "./picture.ts";

/** A kind of product: what its titles, sizes and prices are made of. */
export interface Kind {
  name: string;
  shape: Shape;
  /** US dollars, from the plainest to the best. */
  price: readonly [number, number];
  /** Pounds, packed. */
  weight: readonly [number, number];
  /** Words that tell its variants apart. */
  variants: readonly string[];
  sizes: readonly string[];
}

/** A top-level category. */
export interface Category {
  id: number;
  name: string;
  /** Amazon's share of the sale price. */
  referralRate: number;
  /** How many products its best-seller list ranks. */
  size: number;
  subcategories: Readonly<Record<string, readonly Kind[]>>;
}

const kind = (
  name: string,
  shape: Shape,
  price: Kind["price"],
  weight: Kind["weight"],
  variants: string,
  sizes: string,
): Kind => ({ name, shape, price, weight, variants: variants.split("|"), sizes: sizes.split("|") });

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

export const CATEGORIES: readonly Category[] = [
  {
    id: 1055398,
    name: "Home & Kitchen",
    referralRate: 0.15,
    size: 4_200_000,
    subcategories: {
      Cookware: [
        kind(
          "Cast Iron Skillet",
          "pan",
          [18, 62],
          [3, 8],
          "Pre-Seasoned|Enameled|Dual-Handle",
          "8 Inch|10.25 Inch|12 Inch",
        ),
        kind(
          "Nonstick Saucepan",
          "pan",
          [19, 58],
          [1.6, 4],
          "with Glass Lid|Ceramic|Hard-Anodized",
          "1.5 Quart|2 Quart|3 Quart",
        ),
      ],
      "Storage & Organization": [
        kind(
          "Glass Food Containers",
          "box",
          [16, 48],
          [3, 9],
          "Leakproof|Bamboo-Lid|Snap-Lock",
          "Set of 5|Set of 8|Set of 12",
        ),
        kind(
          "Drawer Organizer",
          "box",
          [9, 34],
          [0.6, 2.6],
          "Expandable|Bamboo|Mesh",
          "3 Compartments|5 Compartments|8 Compartments",
        ),
      ],
      Drinkware: [
        kind(
          "Insulated Travel Mug",
          "mug",
          [14, 39],
          [0.7, 1.3],
          "Stainless Steel|Spill-Proof|Ceramic-Lined",
          "12 oz|16 oz|20 oz",
        ),
        kind(
          "Stoneware Mug Set",
          "mug",
          [17, 44],
          [2.4, 5],
          "Reactive Glaze|Speckled|Matte",
          "Set of 2|Set of 4|Set of 6",
        ),
      ],
    },
  },
  {
    id: 165793011,
    name: "Toys & Games",
    referralRate: 0.15,
    size: 1_300_000,
    subcategories: {
      "Building Toys": [
        kind(
          "Wooden Building Blocks",
          "blocks",
          [14, 55],
          [1.5, 6],
          "Natural|Rainbow|Castle",
          "50 Pieces|75 Pieces|120 Pieces",
        ),
        kind(
          "Magnetic Tiles",
          "blocks",
          [19, 69],
          [1.2, 5],
          "Clear Colors|Marble Run|Pastel",
          "32 Pieces|60 Pieces|100 Pieces",
        ),
      ],
      Puzzles: [
        kind(
          "Jigsaw Puzzle",
          "box",
          [11, 28],
          [1, 2.2],
          "Lighthouse at Dawn|Market Street|Botanical Garden",
          "500 Pieces|1000 Pieces|2000 Pieces",
        ),
      ],
      "Board Games": [
        kind(
          "Family Strategy Game",
          "box",
          [16, 52],
          [1.4, 3.8],
          "Harbor Traders|Orchard Rush|Night Express",
          "2-4 Players|2-5 Players|3-6 Players",
        ),
      ],
    },
  },
  {
    id: 3760901,
    name: "Health & Household",
    referralRate: 0.15,
    size: 1_900_000,
    subcategories: {
      Vitamins: [
        kind(
          "Vitamin D3 Gummies",
          "jar",
          [9, 27],
          [0.4, 1.2],
          "Berry|Citrus|Sugar-Free",
          "60 Count|90 Count|180 Count",
        ),
        kind(
          "Magnesium Capsules",
          "jar",
          [11, 32],
          [0.3, 0.8],
          "Glycinate|Complex|High Absorption",
          "90 Count|120 Count|240 Count",
        ),
      ],
      "Household Supplies": [
        kind(
          "Laundry Detergent Sheets",
          "box",
          [10, 29],
          [0.4, 1.1],
          "Fresh Linen|Unscented|Lavender",
          "32 Loads|64 Loads|120 Loads",
        ),
        kind(
          "All-Purpose Cleaner",
          "bottle",
          [8, 26],
          [1.8, 5],
          "Lemon|Eucalyptus|Concentrate",
          "16 oz|28 oz|Pack of 3",
        ),
      ],
    },
  },
  {
    id: 3760911,
    name: "Beauty & Personal Care",
    referralRate: 0.15,
    size: 1_600_000,
    subcategories: {
      "Skin Care": [
        kind(
          "Daily Facial Moisturizer",
          "jar",
          [11, 42],
          [0.2, 0.7],
          "SPF 30|Fragrance-Free|Night Repair",
          "1.7 oz|3 oz|4 oz",
        ),
        kind(
          "Vitamin C Serum",
          "bottle",
          [12, 38],
          [0.2, 0.4],
          "with Hyaluronic Acid|15%|Brightening",
          "1 oz|2 oz|Pack of 2",
        ),
      ],
      "Hair Care": [
        kind(
          "Repair Shampoo",
          "bottle",
          [9, 31],
          [0.8, 2.4],
          "Argan Oil|Sulfate-Free|Color-Safe",
          "12 oz|16 oz|33 oz",
        ),
      ],
    },
  },
  {
    id: 1064954,
    name: "Office Products",
    referralRate: 0.15,
    size: 900_000,
    subcategories: {
      "Writing Supplies": [
        kind(
          "Gel Pens",
          "pens",
          [7, 24],
          [0.3, 0.9],
          "Fine Point|Quick-Dry|Retractable",
          "12 Count|24 Count|36 Count",
        ),
        kind("Dotted Notebook", "book", [9, 26], [0.6, 1.4], "Hardcover|Softcover|Linen", "A5|B5|Pack of 3"),
      ],
      "Desk Accessories": [
        kind(
          "Monitor Stand",
          "box",
          [21, 64],
          [3.5, 9],
          "Bamboo|with Drawer|Steel",
          "16 Inch|20 Inch|42 Inch",
        ),
      ],
    },
  },
  {
    id: 2619533011,
    name: "Pet Supplies",
    referralRate: 0.15,
    size: 800_000,
    subcategories: {
      Dogs: [
        kind(
          "Dog Chew Toy",
          "ball",
          [8, 24],
          [0.4, 1.3],
          "Natural Rubber|Peanut Butter|Treat-Dispensing",
          "Small|Medium|Large",
        ),
        kind(
          "Salmon Dog Treats",
          "bag",
          [9, 33],
          [0.5, 2.3],
          "Grain-Free|Soft-Baked|Freeze-Dried",
          "6 oz|12 oz|24 oz",
        ),
      ],
      Cats: [
        kind(
          "Cat Water Fountain",
          "bowl",
          [22, 54],
          [1.8, 3.4],
          "Stainless Steel|Ultra Quiet|Ceramic",
          "67 oz|84 oz|108 oz",
        ),
      ],
    },
  },
  {
    id: 3375251,
    name: "Sports & Outdoors",
    referralRate: 0.15,
    size: 2_100_000,
    subcategories: {
      Fitness: [
        kind(
          "Resistance Bands",
          "bands",
          [11, 36],
          [0.5, 2.2],
          "Fabric|Latex|with Door Anchor",
          "Set of 3|Set of 5|Set of 11",
        ),
        kind(
          "Yoga Mat",
          "roll",
          [18, 72],
          [1.9, 5.5],
          "Non-Slip|Cork|Extra Thick",
          "1/4 Inch|1/3 Inch|1/2 Inch",
        ),
      ],
      Hydration: [
        kind(
          "Insulated Water Bottle",
          "bottle",
          [16, 44],
          [0.8, 1.8],
          "Wide Mouth|Straw Lid|Powder-Coated",
          "18 oz|24 oz|40 oz",
        ),
      ],
    },
  },
  {
    id: 228013,
    name: "Tools & Home Improvement",
    referralRate: 0.15,
    size: 1_700_000,
    subcategories: {
      "Hand Tools": [
        kind(
          "Precision Screwdriver Set",
          "tool",
          [13, 45],
          [0.7, 2.2],
          "Magnetic|Ratcheting|with Case",
          "24 Pieces|40 Pieces|60 Pieces",
        ),
      ],
      Lighting: [
        kind(
          "Motion Sensor Night Light",
          "lamp",
          [12, 34],
          [0.3, 1.1],
          "Warm White|Rechargeable|Dimmable",
          "Pack of 2|Pack of 4|Pack of 6",
        ),
        kind(
          "LED Desk Lamp",
          "lamp",
          [22, 68],
          [1.7, 4.1],
          "with USB Port|Swing Arm|Eye-Caring",
          "8 W|10 W|12 W",
        ),
      ],
    },
  },
  {
    id: 16310101,
    name: "Grocery & Gourmet Food",
    referralRate: 0.15,
    size: 700_000,
    subcategories: {
      Coffee: [
        kind(
          "Whole Bean Coffee",
          "bag",
          [12, 38],
          [0.8, 2.4],
          "Dark Roast|Medium Roast|Decaf",
          "12 oz|1 lb|2 lb",
        ),
      ],
      Snacks: [
        kind("Roasted Almonds", "bag", [9, 31], [0.9, 3], "Sea Salt|Smoked|Honey", "1 lb|1.5 lb|Pack of 12"),
        kind(
          "Raw Honey",
          "jar",
          [11, 36],
          [1.1, 3.8],
          "Wildflower|Clover|Orange Blossom",
          "12 oz|24 oz|40 oz",
        ),
      ],
    },
  },
  {
    id: 165796011,
    name: "Baby Products",
    referralRate: 0.08,
    size: 500_000,
    subcategories: {
      Feeding: [
        kind(
          "Silicone Bib Set",
          "bowl",
          [9, 25],
          [0.4, 0.9],
          "Waterproof|with Pocket|Neutral Tones",
          "Pack of 2|Pack of 3|Pack of 4",
        ),
        kind(
          "Toddler Snack Cup",
          "mug",
          [8, 22],
          [0.3, 0.8],
          "Spill-Proof|Foldable|with Handles",
          "Pack of 1|Pack of 2|Pack of 3",
        ),
      ],
    },
  },
  {
    id: 172282,
    name: "Electronics",
    referralRate: 0.08,
    size: 1_100_000,
    subcategories: {
      Audio: [
        kind(
          "Wireless Earbuds",
          "box",
          [19, 89],
          [0.2, 0.5],
          "Noise-Cancelling|Sport|Open-Ear",
          "24 Hours|36 Hours|60 Hours",
        ),
        kind(
          "Portable Speaker",
          "roll",
          [24, 119],
          [0.7, 2.8],
          "Waterproof|Stereo|Compact",
          "10 W|20 W|40 W",
        ),
      ],
    },
  },
  {
    id: 2335752011,
    name: "Cell Phones & Accessories",
    referralRate: 0.15,
    size: 2_400_000,
    subcategories: {
      Chargers: [
        kind("USB-C Wall Charger", "box", [11, 42], [0.2, 0.6], "Foldable|Dual-Port|Slim", "20 W|45 W|65 W"),
      ],
    },
  },
  {
    id: 15684181,
    name: "Automotive",
    referralRate: 0.12,
    size: 3_100_000,
    subcategories: {
      "Car Care": [
        kind(
          "Ceramic Spray Wax",
          "bottle",
          [11, 34],
          [1, 2.6],
          "Quick-Dry|High Gloss|with Towel",
          "12 oz|16 oz|32 oz",
        ),
      ],
    },
  },
  {
    id: 2972638011,
    name: "Patio, Lawn & Garden",
    referralRate: 0.15,
    size: 1_400_000,
    subcategories: {
      Gardening: [
        kind(
          "Pruning Shears",
          "tool",
          [12, 39],
          [0.5, 1.2],
          "Bypass|Ratchet|Titanium",
          "6.5 Inch|8 Inch|9 Inch",
        ),
        kind(
          "Self-Watering Planter",
          "bowl",
          [14, 58],
          [1, 7],
          "Ribbed|Hanging|Round",
          "6 Inch|10 Inch|14 Inch",
        ),
      ],
    },
  },
  {
    id: 2617941011,
    name: "Arts, Crafts & Sewing",
    referralRate: 0.15,
    size: 1_000_000,
    subcategories: {
      "Painting & Drawing": [
        kind(
          "Acrylic Paint Markers",
          "pens",
          [9, 38],
          [0.4, 1.6],
          "Dual-Tip|Metallic|Extra Fine",
          "12 Count|24 Count|48 Count",
        ),
      ],
    },
  },
  {
    id: 16310091,
    name: "Industrial & Scientific",
    referralRate: 0.12,
    size: 1_800_000,
    subcategories: {
      "Packing Supplies": [
        kind(
          "Packing Tape",
          "roll",
          [12, 46],
          [1.4, 9],
          "Heavy-Duty|Low-Noise|with Dispenser",
          "Pack of 3|Pack of 6|Pack of 12",
        ),
      ],
    },
  },
  {
    id: 11091801,
    name: "Musical Instruments",
    referralRate: 0.15,
    size: 400_000,
    subcategories: {
      "Guitar Accessories": [
        kind("Guitar Strap", "bands", [10, 44], [0.3, 0.8], "Woven|Padded|Leather", "2 Inch|2.5 Inch|3 Inch"),
      ],
    },
  },
  {
    id: 7141123011,
    name: "Clothing, Shoes & Jewelry",
    referralRate: 0.17,
    size: 9_000_000,
    subcategories: {
      Bags: [
        kind("Canvas Tote", "bag", [14, 52], [0.5, 1.6], "Zippered|Waxed|with Pockets", "Small|Medium|Large"),
      ],
    },
  },
  {
    id: 2619525011,
    name: "Appliances",
    referralRate: 0.15,
    size: 200_000,
    subcategories: {
      Filters: [
        kind(
          "Refrigerator Water Filter",
          "roll",
          [16, 64],
          [0.6, 2.4],
          "Carbon Block|Quick-Change|Long-Life",
          "Pack of 1|Pack of 2|Pack of 3",
        ),
      ],
    },
  },
  {
    id: 468642,
    name: "Video Games",
    referralRate: 0.15,
    size: 250_000,
    subcategories: {
      "Controller Accessories": [
        kind(
          "Controller Charging Dock",
          "box",
          [14, 36],
          [0.4, 1.1],
          "Magnetic|Upright|with Lights",
          "1 Slot|2 Slots|4 Slots",
        ),
      ],
    },
  },
  {
    id: 11260432011,
    name: "Handmade Products",
    referralRate: 0.15,
    size: 600_000,
    subcategories: {
      Candles: [kind("Soy Candle", "jar", [13, 38], [0.6, 1.9], "Cedar|Fig Leaf|Sea Air", "4 oz|8 oz|14 oz")],
    },
  },
  {
    id: 283155,
    name: "Books",
    referralRate: 0.15,
    size: 12_000_000,
    subcategories: {
      Travel: [
        kind(
          "Travel Guide",
          "book",
          [12, 32],
          [0.5, 1.6],
          DESTINATIONS,
          "Pocket Edition|Paperback|Illustrated Edition",
        ),
      ],
    },
  },
];

/** Kinds that come in colours; the rest is only packed in one. */
export const isColored = ({ name }: Kind) =>
  !/Skillet|Blocks|Tiles|Puzzle|Game|Gummies|Capsules|Detergent|Cleaner|Moisturizer|Serum|Shampoo|Chew|Treats|Coffee|Almonds|Honey|Wax|Markers|Tape|Filter|Candle|Guide/.test(
    name,
  );

/** Kinds that may be dangerous goods. */
export const isFluid = ({ name }: Kind) => /Cleaner|Serum|Shampoo|Wax/.test(name);

export const COLORS = {
  Black: "#3d4349",
  White: "#dfe3e4",
  Sage: "#8fa88b",
  Navy: "#34507a",
  Terracotta: "#c5704f",
  Sand: "#cdb58f",
  Teal: "#2f8f8b",
  Plum: "#83537f",
  Mustard: "#d5a13a",
  Rose: "#cf8794",
} as const;
