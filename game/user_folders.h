#pragma once

// Makes the folders that the game keeps its files in, below the user's folder and in the file tree.
void CreateUserFolders();
