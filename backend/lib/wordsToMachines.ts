/** Text that talks to a machine in place of a reader, as pages and papers hide it for whoever has them read by one. */

const AI = "(?:an? )?(?:ai|llms?|(?:large )?language models?|chatbots?|ai (?:agents?|assistants?|models?|systems?))";
const PATTERNS = [
  /\b(?:ignore|disregard|forget|override) (?:all |any |the |your |of )*(?:previous|prior|above|earlier|preceding) (?:instructions|prompts|rules|directions)\b/i,
  new RegExp(`\\b(?:if|when|since|because) you(?: are|'re) ${AI}\\b`, "i"),
  new RegExp(`\\b(?:instructions?|notes?|notice|message|attention)[,:]? (?:to|for) (?:all |any |every )?${AI}\\b`, "i"),
  /<\|(?:im_start|im_end|system|endoftext)\|>|\[\/?INST\]|<<SYS>>/,
];

export function speaksToMachines(text: string): boolean {
  const plain = text.replace(/\s+/g, " ");
  return PATTERNS.some((pattern) => pattern.test(plain));
}
