"""Why a file can't be read, as a word that callers know."""


class Problem(Exception):
    pass
