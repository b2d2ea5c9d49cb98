/** The address of a person's picture that an image can show. */
export function useUserAvatarUrl(picture?: string, pictureKey?: string): string | undefined {
  return pictureKey || /^https?:/i.test(picture ?? "") ? undefined : picture;
}
