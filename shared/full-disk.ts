/** How a full disk is called wherever something can't be stored, and how the storage tells of it. */

export const FULL_DISK = "The disk is full: free some space, then try again.";
export const FULL_DISK_STATUS = 507;

/** Why the storage didn't take a file. */
export const uploadRefusal = (status: number, otherwise: string): Error =>
  new Error(status === FULL_DISK_STATUS ? FULL_DISK : otherwise);
