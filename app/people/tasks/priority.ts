/** How urgent a task is, by the colour of its flag. */
const colours: Record<number, string> = { 1: 'danger', 2: 'warning', 3: 'dark', 4: 'medium' };

export const returnPriorityColor = (priority: number | null | undefined): string | undefined => colours[priority ?? 0];
