// Whatever the machine says, the server's own clock is UTC. Imported before anything that reads the clock.
process.env.TZ = 'UTC';
