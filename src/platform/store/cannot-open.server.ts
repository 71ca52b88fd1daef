/** Why the store can't be opened, in a line for whoever runs the program. */
export class CannotOpen extends Error {}
