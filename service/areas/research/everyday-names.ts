/*
 * Finds extra search words for a product by looking for a known kind of product in its title. The
 * text block holds one kind per line, followed by its words, and is parsed once when the module
 * loads. Each lookup then goes through the parsed entries from the top and takes the first whose
 * kind appears in the title. A title that contains "Yoga Mat" gives "exercise gym workout pilates
 * home", and a title without a known kind gives an empty string instead of undefined, so callers
 * can use the result as text right away.
 */
import type { Product } from "#service/world/world.ts";

/** Other words that people use to search for the products in the sample catalog. */
const NAMES = `
Cast Iron Skillet: frying pan fry fryer grill griddle pot kitchen
Nonstick Saucepan: pot cooking pan frying soup kitchen cookware
Glass Food Containers: storage meal prep lunch box tupper jar kitchen
Drawer Organizer: storage cutlery utensil silverware tray closet kitchen bin
Insulated Travel Mug: coffee cup tumbler thermos flask
Stoneware Mug Set: coffee tea cup ceramic dishes plates dinnerware
Chef's Knife: kitchen cooking steak cutlery
Cotton Sheet Set: bed linen duvet pillow pillowcase fitted blanket
Bath Towel Set: bathroom hand beach washcloth
Gooseneck Kettle: coffee maker tea water boiler teapot pot kitchen
Wooden Building Blocks: kids children baby toddler bricks wood lego
Magnetic Tiles: kids children building blocks bricks magnets lego
Jigsaw Puzzle: game kids adults
Family Strategy Game: board card party kids adults chess monopoly cards
Plush Animal: stuffed toy teddy bear soft doll kids baby
Science Kit: kids children experiment chemistry STEM educational gift
Vitamin D3 Gummies: supplement multivitamin tablets pills health
Magnesium Capsules: supplement sleep tablets pills protein health
Laundry Detergent Sheets: washing powder soap pods clothes
All-Purpose Cleaner: cleaning supplies kitchen bathroom spray soap dish glass
Water Flosser: electric toothbrush tooth teeth dental floss toothpaste paste
First Aid Kit: bandages band plasters medical emergency
Daily Facial Moisturizer: face cream sunscreen skincare lotion makeup wash
Vitamin C Serum: face skincare cream oil anti-aging
Repair Shampoo: conditioner hair wash soap
Body Lotion: cream hand soap skin moisturizer
Eau de Parfum: perfume cologne scent
Hair Dryer: blow hairdryer straightener curling
Gel Pens: ballpoint pencil marker highlighter school supplies stationery
Dotted Notebook: journal diary planner notepad paper school supplies stationery
Monitor Stand: laptop computer desk riser shelf screen
Expanding File Folder: document paper binder organizer school
Label Maker: printer sticker labels thermal
Dog Chew Toy: puppy pet ball bone rope
Salmon Dog Treats: puppy pet food snacks
Cat Water Fountain: kitten pet bowl drinking dish
Aquarium Heater: fish tank pet
Window Bird Feeder: birdhouse wild seed house
Resistance Bands: exercise gym workout home equipment weights dumbbell
Yoga Mat: exercise gym workout pilates home
Insulated Water Bottle: drinking sports gym thermos flask kids
Camping Hammock: outdoor hiking tent swing sleeping gear
Bike Light Set: bicycle headlight lamp cycle accessories
Precision Screwdriver Set: tool kit screw driver repair hammer
Motion Sensor Night Light: lamp bulb led hallway kids
LED Desk Lamp: reading light table bedside bulb office
Cordless Drill: electric screwdriver battery tool driver
Cabinet Pulls: drawer kitchen knob handle door
Whole Bean Coffee: beans espresso ground
Roasted Almonds: nuts healthy food chips
Raw Honey: sweetener sugar organic food jam
Loose Leaf Tea: green black herbal drink
Olive Oil: cooking organic food vinegar
Silicone Bib Set: baby toddler feeding infant clothes
Toddler Snack Cup: baby bottle kids sippy infant container
Sound Machine: white noise baby sleep
Diaper Backpack: baby nappy bag changing travel
Cabinet Locks: baby child proofing safety drawer
Wireless Earbuds: headphones earphones headset bluetooth in-ear
Portable Speaker: bluetooth wireless music radio outdoor
Mechanical Keyboard: computer gaming pc laptop mouse
Travel Tripod: camera phone stand selfie
Smart Plug: wifi outlet socket alexa home
USB-C Wall Charger: phone charging cable adapter fast laptop
Phone Case: cover protector smartphone mobile cell screen iphone samsung galaxy
Power Bank: portable phone charger battery pack
Car Phone Mount: holder dashboard cradle stand
Ceramic Spray Wax: car wash polish detailing cleaning
Trunk Organizer: car storage seat cargo
Tire Inflator: car air pump compressor bike tyre
Wiper Blades: windshield car windscreen
Pruning Shears: garden scissors secateurs clippers tools plant
Self-Watering Planter: flower pot plant indoor garden vase
Solar Path Lights: garden outdoor lamp led patio yard
Meat Thermometer: bbq grill cooking food kitchen barbecue
Garden Hose: water pipe sprinkler
Acrylic Paint Markers: art supplies pens kids crayons colored pencils
Merino Yarn: wool knitting crochet thread
Fabric Scissors: sewing craft tailor
Clay Bead Kit: bracelet making jewelry kids craft friendship
Packing Tape: shipping box moving parcel duct clear
Nitrile Gloves: disposable medical rubber latex work cleaning
Digital Caliper: measuring tool ruler micrometer tape measure
PLA Filament: 3d printer plastic spool
Guitar Strap: acoustic electric bass strings
Condenser Microphone: mic podcast recording streaming karaoke
Drum Practice Pad: drumsticks kit
Sustain Pedal: piano digital keyboard
Canvas Tote: shopping bag women handbag purse grocery reusable shoulder
Wool Hiking Socks: men women warm winter running clothes
Knit Beanie: hat cap winter men women clothes
Packing Cubes: luggage suitcase travel bag organizer
Refrigerator Water Filter: fridge pitcher
Countertop Ice Maker: cube machine portable kitchen appliance
Dryer Vent Kit: duct hose washing machine
Burner Drip Pans: stove oven cooker
Controller Charging Dock: game console charger station
Gaming Headset: headphones microphone pc console
Console Carrying Case: game travel bag switch nintendo
Wireless Gamepad: game controller joystick pc nintendo playstation xbox
Soy Candle: scented wax gift home fragrance decor air freshener
Pendant Necklace: jewelry women chain gift jewellery earrings
Serving Board: cutting chopping cheese charcuterie kitchen wood wooden
Leather Journal: notebook diary gift
Travel Guide: guidebook trip map
Cookbook: recipe cooking book baking
Picture Book: kids children bedtime story
Textbook: school college study
Field Guide: nature animals plants
`;

/**
 * Trimming removes the line breaks at both ends of the block. Without it, the first entry would
 * have an empty kind, and since each string includes the empty string, that entry would match
 * every title and hide all the others. A blank line between entries would do the same to the lines
 * below it. The order matters too: if a title contains two kinds, the words of the upper line are
 * returned and the lower line is ignored, so a more specific kind belongs above a general one.
 */
const NAMES_BY_KIND = NAMES.trim()
  .split("\n")
  .map((line) => {
    // Splits at a colon followed by a space, so both characters are needed on each line. Just the
    // first two parts are used: a second ": " in a line would cut off the words after it, and a
    // line without one would become a kind with no words. The words are lowercased, so "STEM"
    // becomes "stem", but the kind keeps its capitals because it is compared with the title as
    // written. A title with "yoga mat" in lowercase therefore doesn't match "Yoga Mat".
    const [kind = "", names = ""] = line.split(": ");
    return { kind, names: names.toLowerCase() };
  });

/** Returns other names for the product, in lowercase. */
export const getEverydayNames = ({ title }: Pick<Product, "title">) =>
  NAMES_BY_KIND.find(({ kind }) => title.includes(kind))?.names ?? "";
