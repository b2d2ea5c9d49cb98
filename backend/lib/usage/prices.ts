/** What a firm pays for a unit of each kind of work, in billionths of a dollar. */
const PRICES = {
  ai_context: 3_000,
  ai_output: 15_000,
  ai_context_reuse: 300,
  ai_context_prep: 3_750,
  legal_research: 2_000_000,
  ocr_pages: 1_500_000,
  storage_gb_month: 100_000_000,
  web_search: 10_000_000,
  web_capture: 5_000_000,
} as const;

/** Deep analysis thinks with a larger model. */
const TURBO_PRICES: Partial<Record<Category, number>> = {
  ai_context: 5_000,
  ai_output: 25_000,
  ai_context_reuse: 500,
  ai_context_prep: 6_250,
};

export type Category = keyof typeof PRICES;

export const isCategory = (name: string): name is Category => Object.hasOwn(PRICES, name);

export const priceOf = (category: Category, units: number, effort: string): number =>
  Math.round(units * ((effort === "turbo" && TURBO_PRICES[category]) || PRICES[category]));
