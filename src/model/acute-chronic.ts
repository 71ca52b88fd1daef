/** Over how many days loads and answers are averaged: how it is of late (acute) is held against what is usual (chronic). */
export const acuteDays = 7;
export const chronicDays = 21;
