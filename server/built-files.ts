/** The build names scripts, styles and fonts after their content, so these never change. */
export const isNamedByContent = (name: string) => /^(media[\\/])?[^\\/]+-[\w-]{8}\.\w+(\.br|\.gz)?$/.test(name);
