"""Why a file can't be read, as a word that callers know."""

NOT_LOOKED_THROUGH = "This {} couldn't be looked through for hidden words: some of these may be ones that nobody sees"


class Problem(Exception):
    pass
