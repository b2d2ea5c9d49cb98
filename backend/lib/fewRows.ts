/**
 * Up to how many rows a list looks up one by one. For more it reads all of the firm's in one range: a transaction may
 * look up 4,096.
 */
export const FEW = 100;
